import { useEffect, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { createTVRemoteNavigationSession } from '../../tv/focus/normalizeTVRemoteNavigationEvent';
import { useHardwareBack, useRemoteEvents } from '../../ui/ui';
import { handlePlayerRemoteEvent } from '../control/handlePlayerRemoteEvent';
import type { OverlayEntryFocus } from '../control/OverlayEntryFocus';
import { resolvePlayerBackLayerAction } from '../control/resolvePlayerBackLayerAction';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import { useTvOSPlayerPanGesture } from '../control/useTvOSPlayerPanGesture';
import type { ManagedPlayerSession } from './ManagedPlayerSession';
import type { LiveTelevision } from './useLiveTelevision';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';
import type { Seeking } from './useSeeking';

interface PlayerKeysInput {
  managed: Pick<ManagedPlayerSession, 'registerBackHandler'>;
  state: Pick<PlaybackState, 'playbackSurfaceActive' | 'pendingSeekTime'>;
  played: PlayedStream;
  overlay: PlayerOverlayController;
  entryFocus: OverlayEntryFocus;
  seeking: Seeking;
  live: LiveTelevision;
  isFullscreen: boolean;
  /** The player has come to rest on the screen, and is not leaving it. */
  isReady: boolean;
  hasFailed: boolean;
  isHeldElsewhere: boolean;
  trackPanelOpen: boolean;
  closeTrackPanel(): void;
  togglePause(): void;
  leavePlayer(): void;
}

/** The remote, and the one way back for all who ask for it. */
export function usePlayerKeys(input: PlayerKeysInput): { handleBack(): void } {
  const { managed, state, played, overlay, seeking, live, isFullscreen, trackPanelOpen } = input;
  const [session] = useState(createTVRemoteNavigationSession);
  const { seekBarFocused } = seeking;

  useRemoteEvents((event) =>
    handlePlayerRemoteEvent(
      event,
      session,
      {
        ...played,
        ...live,
        ...overlay,
        isReady: input.isReady,
        hasFailed: input.hasFailed,
        isHeldElsewhere: input.isHeldElsewhere,
        trackPanelOpen,
        seekBarFocused,
        channelWindowAvailable: played.channels.length > 0,
        playbackSurfaceActive: state.playbackSurfaceActive,
        hasPendingSeek: state.pendingSeekTime !== undefined,
      },
      {
        ...overlay,
        ...seeking,
        ...live,
        cancelOnRemoteAction: input.entryFocus.cancelOnRemoteAction,
        togglePause: input.togglePause,
      },
    ),
  );

  useTvOSPlayerPanGesture({
    enabled: isFullscreen && played.isLivePlayback && state.playbackSurfaceActive,
  });

  const handleBack = () => {
    const { liveDrawerOpen } = live;
    const layers = { liveDrawerOpen, trackPanelOpen, seekBarFocused: isTV && seekBarFocused };
    switch (resolvePlayerBackLayerAction(layers)) {
      case 'closeLiveDrawer':
        return live.closeLiveDrawer();
      case 'closeTrackPanel':
        return input.closeTrackPanel();
      case 'cancelSeek':
        return seeking.cancelTVSeekAndRestoreControl();
      case 'exitPlayer':
        return input.leavePlayer();
    }
  };
  const { registerBackHandler } = managed;
  useEffect(() => registerBackHandler(handleBack));
  useHardwareBack(() => {
    handleBack();
    return true;
  }, isFullscreen);
  return { handleBack };
}
