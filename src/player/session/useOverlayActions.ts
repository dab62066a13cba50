import { useCallback, useEffect, useMemo, useState } from 'react';
import { isIOSAppOnMac, isTV } from '../../core/device/runtimePlatform';
import { isFocusNowhere } from '../../ui/ui';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import { type QuickActionKey, trackPanelModeByAction } from '../overlays/PlayerQuickActions';
import { listOverlayActionKeys } from './overlayActionKeys';
import type { Elsewhere } from './useElsewhere';
import type { LiveTelevision } from './useLiveTelevision';
import type { PlayedStream } from './usePlayedStream';
import type { PlayerEngine } from './usePlayerEngine';
import type { StreamTracks } from './useStreamTracks';

interface OverlayActionsInput {
  played: Pick<PlayedStream, 'isLivePlayback' | 'currentChannel'>;
  engine: Pick<PlayerEngine, 'effectiveCapabilities' | 'canSwitchPlayerEngine' | 'canPinPlayerBackend'>;
  tracks: StreamTracks;
  live: LiveTelevision;
  overlay: PlayerOverlayController;
  elsewhere: Elsewhere;
  togglePause(): void;
  toggleBackendPin(): void;
  enterPictureInPicture(): void;
  minimizePlayer(): void;
}

/** The actions that the overlay offers for the stream, and what each does. */
export function useOverlayActions(input: OverlayActionsInput) {
  const { played, engine, tracks, live, overlay, elsewhere } = input;
  const { effectiveCapabilities: can } = engine;
  const { focusedOverlayActionKey, setFocusedOverlayActionKey, setOverlayEntryFocusKey } = overlay;
  const hasMacDrawer = isIOSAppOnMac && played.isLivePlayback && !elsewhere.isElsewhere;
  const offered = JSON.stringify(
    listOverlayActionKeys({
      'overlay:liveEdge': live.canReturnToLiveEdge,
      'overlay:categories': hasMacDrawer,
      'overlay:guide': isTV ? played.currentChannel !== null : hasMacDrawer,
      'overlay:player': !isTV && engine.canSwitchPlayerEngine,
      'overlay:rate': tracks.canChangePlaybackRate,
      'overlay:timing': tracks.canAdjustTimingOffsets,
      'overlay:chapters': tracks.chapterCount > 0,
      'overlay:backendPin': !isTV && engine.canPinPlayerBackend,
      'overlay:audio': can.supportsAudioTracks && tracks.hasAudioTrackOptions,
      'overlay:text': can.supportsTextTracks && tracks.hasTextTrackOptions,
      'overlay:airplay': elsewhere.supportsAirPlay,
      'overlay:pip': !isTV && can.directPictureInPicture,
    }),
  );
  // The buttons stay mounted for as long as the list says the same.
  const actionKeys = useMemo(() => JSON.parse(offered) as QuickActionKey[], [offered]);
  const isOffered = (actionKeys as readonly string[]).includes(focusedOverlayActionKey);
  useEffect(() => {
    if (isOffered) return;
    setFocusedOverlayActionKey(actionKeys[0] ?? 'overlay:pause');
    // The stream has taken its button away.
    if (isTV && isFocusNowhere()) setOverlayEntryFocusKey('overlay:pause');
  }, [isOffered, actionKeys, setFocusedOverlayActionKey, setOverlayEntryFocusKey]);

  const [focusedAction, setFocusedAction] = useState<{ key: QuickActionKey; label: string } | null>(null);
  function run(key: QuickActionKey): void {
    const panel = trackPanelModeByAction[key];
    if (panel) tracks.togglePanel(panel);
    else if (key === 'overlay:pause') input.togglePause();
    else if (key === 'overlay:liveEdge') live.handleReturnToLiveEdge();
    else if (key === 'overlay:categories') live.openCategoryDrawer();
    else if (key === 'overlay:guide') live.openChannelDrawer();
    else if (key === 'overlay:backendPin') input.toggleBackendPin();
    else if (key === 'overlay:airplay') elsewhere.toggleAirPlayPreparation();
    else if (key === 'overlay:pip') input.enterPictureInPicture();
  }
  return {
    actionKeys,
    airPlayRoute: elsewhere.airPlayRoute,
    focusedActionIndex: Math.max(0, (actionKeys as readonly string[]).indexOf(focusedOverlayActionKey)),
    focusedActionLabel: focusedAction?.label,
    /** Null of a button that has lost the focus must not clear the name of the one that has it now. */
    changeFocusedActionLabel: useCallback(
      (key: QuickActionKey, label: string | null) =>
        setFocusedAction((latest) => {
          if (label !== null) return { key, label };
          return latest?.key === key ? null : latest;
        }),
      [],
    ),
    pressAction(key: QuickActionKey): void {
      if (key === 'overlay:minimize') input.minimizePlayer();
      else overlay.runOverlayPressAction(() => run(key));
    },
  };
}

export type OverlayActions = ReturnType<typeof useOverlayActions>;
