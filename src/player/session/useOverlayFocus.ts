import { isTV } from '../../core/device/runtimePlatform';
import { useSettings } from '../../core/settings/SettingsProvider';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import { usePlayerOverlayEntryFocus } from '../control/usePlayerOverlayEntryFocus';
import { usePlayerOverlayVisibility } from '../control/usePlayerOverlayVisibility';
import type { QuickActionKey } from '../overlays/PlayerQuickActions';
import type { Seeking } from './useSeeking';

interface OverlayFocusInput {
  overlay: PlayerOverlayController;
  seeking: Seeking;
  isReady: boolean;
  trackPanelOpen: boolean;
  /** Somebody uses it, or playback waits for them. */
  staysUp: boolean;
  logicalSessionRevision: number;
}

/** When the overlay goes by itself, and what has the focus in it. */
export function useOverlayFocus(input: OverlayFocusInput) {
  const { overlay, seeking, isReady, trackPanelOpen, staysUp } = input;
  const { overlayAutoHideSeconds } = useSettings();
  const entryFocus = usePlayerOverlayEntryFocus({
    ...overlay,
    isReady: isTV && isReady && overlay.showOverlay && overlay.overlayFocusActive && !trackPanelOpen,
    sessionRevision: input.logicalSessionRevision,
  });
  usePlayerOverlayVisibility({
    ...overlay,
    overlayAutoHideSeconds,
    staysUp: staysUp || trackPanelOpen || seeking.seekBarFocused,
  });
  return {
    entryFocus,
    // On its way in and out, the player is not yet, or no longer, what people look at.
    noteActionFocus(key: QuickActionKey): void {
      if (!isReady) return;
      entryFocus.acceptNativeFocus(key);
      seeking.handleOverlayControlFocus();
      overlay.setFocusedOverlayActionKey(key);
      overlay.setOverlayEntryFocusKey(null);
      overlay.noteActivity();
    },
    noteSeekBarFocus(): void {
      if (!isReady) return;
      entryFocus.acceptNativeFocus('overlay:seekbar');
      seeking.handleTVSeekBarFocus();
    },
  };
}

export type OverlayFocus = ReturnType<typeof useOverlayFocus>;
