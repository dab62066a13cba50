import { isTV } from '../../core/device/runtimePlatform';
import { requestTvFocus } from '../../tv/focus/focusTvTargetAfterScroll';
import { usePlaybackSeek } from '../control/usePlaybackSeek';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import { usePlayerTvSeekBarOwner } from '../control/usePlayerTvSeekBarOwner';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';

const COMMIT_MS = isTV ? 550 : 1400;

interface SeekingInput {
  state: PlaybackState;
  played: Pick<PlayedStream, 'canSeek' | 'playbackDuration'>;
  overlay: PlayerOverlayController;
  /** True: the stream plays on another device, which has taken the seek. */
  seekElsewhere(positionMs: number): boolean;
}

/** Moves the position: with the seek bar, with the keys and with a finger. */
export function useSeeking({ state, played, overlay, seekElsewhere }: SeekingInput) {
  const seek = usePlaybackSeek({
    ...state,
    ...played,
    pendingSeekAutoCommitMs: COMMIT_MS,
    onActivity: overlay.showOverlayWithActivity,
    onCommitSeek: seekElsewhere,
  });
  const seekBar = usePlayerTvSeekBarOwner({
    ...overlay,
    cancelPendingSeek: seek.cancelPendingSeek,
    commitPendingSeek: seek.commitPendingSeek,
    noteNativeFocus() {
      overlay.setOverlayEntryFocusKey(null);
      overlay.noteActivity();
    },
    restoreFocusedOverlayAction: () =>
      requestTvFocus(overlay.focusRefs[overlay.focusedOverlayActionKey].current),
  });
  return { ...seek, ...seekBar };
}

export type Seeking = ReturnType<typeof useSeeking>;
