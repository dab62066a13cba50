import { useEffect } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { useSettings } from '../../core/settings/SettingsProvider';
import { useIPTVPlayback } from '../../state';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { Pressable, StyleSheet, useWindowFacts, View } from '../../ui/ui';
import { resolvePlayerBackLayerAction } from '../control/resolvePlayerBackLayerAction';
import { usePlayerOverlayController } from '../control/usePlayerOverlayController';
import { usePlayerOverlayEntryFocus } from '../control/usePlayerOverlayEntryFocus';
import { usePlayerOverlayVisibility } from '../control/usePlayerOverlayVisibility';
import { playerLayers } from '../overlays/playerLayers';
import { VideoPlayer } from '../surface/VideoPlayer';
import { LiveLayers } from './LiveLayers';
import { useManagedPlayerSession } from './ManagedPlayerSession';
import { getPlayerScreenLayout } from './playerScreenLayout';
import { useLiveTelevision } from './useLiveTelevision';
import { usePlaybackState } from './usePlaybackState';
import { usePlayedStream } from './usePlayedStream';
import { usePlayerEngine } from './usePlayerEngine';
import { usePlayerExit } from './usePlayerExit';
import { usePlayerKeys } from './usePlayerKeys';
import { usePlayerNotice } from './usePlayerNotice';
import { usePlayerOrientation } from './usePlayerOrientation';
import { useSeeking } from './useSeeking';

const NO_PARAMS = {};

/** The player itself. */
export function PlayerScreenSession() {
  const { presentation, isRouteFocused, isRouteTransitionReady, registerBackHandler } =
    useManagedPlayerSession();
  const { playStream, stopStream } = useIPTVPlayback();
  const { overlayAutoHideSeconds } = useSettings();
  const { mode, params = NO_PARAMS } = presentation;
  const isFullscreen = mode === 'fullscreen' && isRouteFocused;
  const state = usePlaybackState();
  const played = usePlayedStream(params);
  const engine = usePlayerEngine(played.currentStream, presentation.logicalSessionRevision);
  const overlay = usePlayerOverlayController();
  const { showPlayerNotice } = usePlayerNotice();
  const seeking = useSeeking({ state, played, overlay, seekElsewhere: () => false });
  const live = useLiveTelevision({
    state,
    played,
    overlay,
    isFullscreen,
    isTaken: seeking.seekBarFocused,
    playStream,
    showPlayerNotice,
  });
  const layout = getPlayerScreenLayout(isTV, useWindowFacts());

  const exit = usePlayerExit({
    isFocused: isFullscreen,
    preservePlaybackOnExit: false,
    routeRemovalAllowed: presentation.allowRouteRemoval,
    videoPlayerRef: state.videoPlayerRef,
    getReturn: played.getReturn,
    onFocus: () => state.setPlaybackSurfaceActive(true),
    onMinimize: () => playerPresentation.dispatch({ type: 'minimize' }),
    persistCurrentPlaybackPosition: () => {},
    stopPlaybackSurface: () => state.videoPlayerRef.current?.stop(),
    stopStream() {
      playerPresentation.dispatch({ type: 'stop' });
      stopStream();
    },
  });
  const { allowPlayerRemove } = exit;
  const isReady = isFullscreen && (!isTV || isRouteTransitionReady) && !allowPlayerRemove;
  const entryFocus = usePlayerOverlayEntryFocus({
    ...overlay,
    isReady: isTV && isReady && overlay.showOverlay && overlay.overlayFocusActive,
    sessionRevision: presentation.logicalSessionRevision,
  });
  usePlayerOverlayVisibility({
    ...overlay,
    overlayAutoHideSeconds,
    staysUp:
      state.isPaused || state.pendingSeekTime !== undefined || seeking.seekBarFocused || live.liveDrawerOpen,
  });
  usePlayerOrientation(isFullscreen);

  const handleBack = () => {
    const layer = resolvePlayerBackLayerAction({ ...live, ...seeking, trackPanelOpen: false });
    if (layer === 'closeLiveDrawer') live.closeLiveDrawer();
    else if (layer === 'cancelSeek') seeking.cancelTVSeekAndRestoreControl();
    else exit.leavePlayer();
  };
  useEffect(() => registerBackHandler(handleBack));
  useEffect(
    () => playerPresentation.dispatch({ type: 'route-removal', allowed: allowPlayerRemove }),
    [allowPlayerRemove],
  );
  const togglePause = () => state.setIsPaused((isPaused) => !isPaused);
  usePlayerKeys(
    isFullscreen,
    {
      ...played,
      ...live,
      ...overlay,
      isReady,
      hasFailed: false,
      channelWindowAvailable: played.channels.length > 0,
      playbackSurfaceActive: state.playbackSurfaceActive,
      isHeldElsewhere: false,
      trackPanelOpen: false,
      seekBarFocused: seeking.seekBarFocused,
      hasPendingSeek: state.pendingSeekTime !== undefined,
    },
    { ...overlay, ...seeking, ...live, cancelOnRemoteAction: entryFocus.cancelOnRemoteAction, togglePause },
    handleBack,
  );

  return (
    <View style={styles.screen}>
      <VideoPlayer
        active={mode !== 'hidden' && state.playbackSurfaceActive}
        isLive={!played.canSeek}
        onFirstFrame={() => live.confirmZapTarget(played.streamId)}
        onProgress={(progress) => {
          state.currentTimeRef.current = progress.currentTime;
          state.setPlaybackProgress(progress);
        }}
        paused={state.isPaused}
        playerTypeOverride={engine.activePreferredPlayerType}
        ref={state.videoPlayerRef}
        seekPosition={state.seekTime}
      />
      {isFullscreen && (
        <>
          <Pressable
            accessibilityLabel={played.currentStream?.name}
            focusable={isTV}
            hasTVPreferredFocus={isTV}
            onPress={() => overlay.showOverlayWithActivity()}
            style={styles.tap}
          />
          <LiveLayers currentProgram={null} layout={layout} live={live} />
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  tap: { ...StyleSheet.absoluteFillObject, zIndex: playerLayers.tap },
});
