import { useCallback, useEffect } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { PlayerRouteParams } from '../../core/routeParams';
import { useSettings } from '../../core/settings/SettingsProvider';
import { useIPTVPlayback } from '../../state';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { StyleSheet, useWindowFacts, View } from '../../ui/ui';
import { usePlayerOverlayController } from '../control/usePlayerOverlayController';
import { usePlayerOverlayEntryFocus } from '../control/usePlayerOverlayEntryFocus';
import { usePlayerOverlayVisibility } from '../control/usePlayerOverlayVisibility';
import { VideoPlayer } from '../surface/VideoPlayer';
import { usePlayerPlaybackPresentation } from '../watch/usePlayerPlaybackPresentation';
import { FullscreenLayers } from './FullscreenLayers';
import { useManagedPlayerSession } from './ManagedPlayerSession';
import { getPlayerScreenLayout } from './playerScreenLayout';
import { useElsewhere } from './useElsewhere';
import { useFinalPositionSave } from './useFinalPositionSave';
import { useKeepAwake } from './useKeepAwake';
import { useLiveTelevision } from './useLiveTelevision';
import { usePlaybackState } from './usePlaybackState';
import { usePlaybackSurface } from './usePlaybackSurface';
import { usePlayedStream } from './usePlayedStream';
import { usePlayerEngine } from './usePlayerEngine';
import { usePlayerExit } from './usePlayerExit';
import { usePlayerKeys } from './usePlayerKeys';
import { usePlayerNotice } from './usePlayerNotice';
import { usePlayerOrientation } from './usePlayerOrientation';
import { useSeeking } from './useSeeking';
import { useStreamTracks } from './useStreamTracks';

const NO_PARAMS: PlayerRouteParams = {};

/** The player itself. It lives as long as the app, and takes whatever stream is the current one. */
export function PlayerScreenSession() {
  const managed = useManagedPlayerSession();
  const { presentation } = managed;
  const { mode, params = NO_PARAMS, logicalSessionRevision } = presentation;
  const isFullscreen = mode === 'fullscreen' && managed.isRouteFocused;
  const { playStream, stopStream } = useIPTVPlayback();
  const { overlayAutoHideSeconds } = useSettings();
  const layout = getPlayerScreenLayout(isTV, useWindowFacts());

  const state = usePlaybackState();
  const overlay = usePlayerOverlayController();
  const { showOverlayWithActivity } = overlay;
  const { playerNotice, showPlayerNotice } = usePlayerNotice();
  const played = usePlayedStream(params, state.progress);
  const engine = usePlayerEngine(played.currentStream, logicalSessionRevision);
  const tracks = useStreamTracks();
  const { trackPanelMode, setTrackPanelMode } = tracks;
  const surface = usePlaybackSurface({
    state,
    played,
    engine,
    tracks,
    presentation,
    showOverlayWithActivity,
    showPlayerNotice,
  });
  const { playbackStatus, hasFailed } = surface;
  const isBuffering = playbackStatus === 'buffering' || playbackStatus === 'reconnecting';
  const elsewhere = useElsewhere({ managed, state, played, engine, tracks, isBuffering, showPlayerNotice });
  const { effectivePaused } = elsewhere;
  const seeking = useSeeking({ state, played, overlay, seekElsewhere: elsewhere.seekElsewhere });
  const live = useLiveTelevision({
    state,
    played,
    overlay,
    isFullscreen,
    isTaken: trackPanelMode !== null || seeking.seekBarFocused || elsewhere.isHeldByAirPlay,
    playStream,
    showPlayerNotice,
  });
  const texts = usePlayerPlaybackPresentation({
    ...played,
    routeTitle: params.title,
    videoMetadata: state.videoMetadata,
  });

  const stopSession = () => {
    playerPresentation.dispatch({ type: 'stop' });
    stopStream();
  };
  const { allowPlayerRemove, leavePlayer, minimizePlayer } = usePlayerExit({
    isFocused: isFullscreen,
    preservePlaybackOnExit: elsewhere.isElsewhere,
    routeRemovalAllowed: presentation.allowRouteRemoval,
    videoPlayerRef: state.videoPlayerRef,
    getReturn: played.getReturn,
    onFocus: () => state.setPlaybackSurfaceActive(true),
    onMinimize() {
      overlay.setShowOverlay(false);
      setTrackPanelMode(null);
      playerPresentation.dispatch({ type: 'minimize' });
    },
    persistCurrentPlaybackPosition: useFinalPositionSave(state, played.canSeek, surface.placeKey),
    stopPlaybackSurface: surface.stopPlaybackSurface,
    stopStream: stopSession,
  });
  useEffect(
    () => playerPresentation.dispatch({ type: 'route-removal', allowed: allowPlayerRemove }),
    [allowPlayerRemove],
  );
  usePlayerOrientation(isFullscreen);
  useKeepAwake(surface.shouldRender && !effectivePaused && !hasFailed && !surface.hasReachedEnd);

  const isReady = isFullscreen && (!isTV || managed.isRouteTransitionReady) && !allowPlayerRemove;
  const entryFocus = usePlayerOverlayEntryFocus({
    ...overlay,
    isReady: isTV && isReady && overlay.showOverlay && overlay.overlayFocusActive && trackPanelMode === null,
    sessionRevision: logicalSessionRevision,
  });
  usePlayerOverlayVisibility({
    ...overlay,
    overlayAutoHideSeconds,
    staysUp:
      effectivePaused ||
      trackPanelMode !== null ||
      state.pendingSeekTime !== undefined ||
      seeking.seekBarFocused ||
      live.liveDrawerOpen ||
      elsewhere.effectiveSeeking,
  });
  const togglePause = () => {
    if (!elsewhere.togglePauseElsewhere()) state.setIsPaused((isPaused) => !isPaused);
    showOverlayWithActivity();
  };
  const { handleBack } = usePlayerKeys({
    managed,
    state,
    played,
    overlay,
    entryFocus,
    seeking,
    live,
    isFullscreen,
    isReady,
    hasFailed,
    isHeldElsewhere: elsewhere.isHeldByAirPlay,
    trackPanelOpen: trackPanelMode !== null,
    closeTrackPanel: () => setTrackPanelMode(null),
    togglePause,
    leavePlayer,
  });

  const { confirmZapTarget } = live;
  const { streamId } = played;
  const { reportFirstFrame } = surface;
  const onFirstFrame = useCallback(() => {
    reportFirstFrame();
    confirmZapTarget(streamId);
  }, [reportFirstFrame, confirmZapTarget, streamId]);
  return (
    <View style={styles.screen}>
      <VideoPlayer
        {...surface.events}
        active={surface.shouldRender}
        allowInternalPlayerOverride={engine.transientPlayerType === 'native'}
        isLive={!played.canSeek}
        key={surface.surfaceKey}
        onFirstFrame={onFirstFrame}
        paused={state.isPaused || !surface.shouldRender}
        playerTypeOverride={engine.activePreferredPlayerType}
        ref={state.videoPlayerRef}
        seekPosition={state.seekTime}
      />
      {mode === 'fullscreen' && (
        <FullscreenLayers
          handleBack={handleBack}
          isLeaving={allowPlayerRemove}
          isReady={isReady}
          layout={layout}
          live={live}
          minimizePlayer={minimizePlayer}
          overlay={overlay}
          playerNotice={playerNotice}
          seeking={seeking}
          state={state}
          surface={surface}
          texts={texts}
          togglePause={togglePause}
          played={played}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
