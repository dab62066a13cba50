import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import type { PlayerRouteParams } from '../../core/routeParams';
import { useIPTVPlayback } from '../../state';
import { StyleSheet, usePlayRequests, View } from '../../ui/ui';
import { usePlayerOverlayController } from '../control/usePlayerOverlayController';
import { requestAndroidPictureInPicture } from '../external/requestAndroidPictureInPicture';
import { PlayerExternalPlaybackNotice } from '../overlays/PlayerExternalPlaybackNotice';
import { PlayerMiniControls } from '../overlays/PlayerMiniControls';
import { VideoPlayer } from '../surface/VideoPlayer';
import { usePlayerPlaybackPresentation } from '../watch/usePlayerPlaybackPresentation';
import { FullscreenLayers } from './FullscreenLayers';
import { useManagedPlayerSession } from './ManagedPlayerSession';
import { useDeparture } from './useDeparture';
import { useElsewhere } from './useElsewhere';
import { useKeepAwake } from './useKeepAwake';
import { useLiveTelevision } from './useLiveTelevision';
import { useOverlayActions } from './useOverlayActions';
import { useOverlayFocus } from './useOverlayFocus';
import { usePlaybackState } from './usePlaybackState';
import { usePlaybackSurface } from './usePlaybackSurface';
import { usePlayedStream } from './usePlayedStream';
import { usePlayerEngine } from './usePlayerEngine';
import { usePlayerKeys } from './usePlayerKeys';
import { usePlayerNotice } from './usePlayerNotice';
import { usePlayerOrientation } from './usePlayerOrientation';
import { useRecordingParts } from './useRecordingParts';
import { useSeeking } from './useSeeking';
import { useStreamTracks } from './useStreamTracks';

const NO_PARAMS: PlayerRouteParams = {};

/** The player itself. It lives as long as the app, and takes whatever stream is the current one. */
export function PlayerScreenSession() {
  const managed = useManagedPlayerSession();
  const { presentation } = managed;
  const { mode, params = NO_PARAMS, logicalSessionRevision } = presentation;
  const isFullscreen = mode === 'fullscreen' && managed.isRouteFocused;
  const { currentStream, playStream } = useIPTVPlayback();
  const { t } = useTranslation();

  const state = usePlaybackState(currentStream?.id);
  const overlay = usePlayerOverlayController();
  const { showOverlayWithActivity } = overlay;
  const { playerNotice, showPlayerNotice } = usePlayerNotice();
  const played = usePlayedStream(params, state.progress);
  const parts = useRecordingParts(state, played);
  const engine = usePlayerEngine(played.currentStream, logicalSessionRevision);
  const tracks = useStreamTracks({ state, played, engine, overlay });
  const trackPanelOpen = tracks.trackPanelMode !== null;
  const surface = usePlaybackSurface({
    state,
    played,
    parts,
    engine,
    tracks,
    presentation,
    showOverlayWithActivity,
    showPlayerNotice,
  });
  const { hasFailed, playbackStatus } = surface;
  const isBuffering = playbackStatus === 'buffering' || playbackStatus === 'reconnecting';
  const elsewhere = useElsewhere({
    managed,
    state,
    played,
    engine,
    tracks,
    isBuffering,
    hasFailed,
    showPlayerNotice,
  });
  const isPaused = elsewhere.effectivePaused;
  const seeking = useSeeking({ state, played, overlay, seekElsewhere: elsewhere.seekElsewhere });
  const live = useLiveTelevision({
    state,
    played,
    overlay,
    isFullscreen,
    isTaken: trackPanelOpen || seeking.seekBarFocused || elsewhere.isHeldByAirPlay,
    isElsewhere: elsewhere.isElsewhere || elsewhere.restoringInline,
    playStream,
    showPlayerNotice,
  });
  const departure = useDeparture({
    state,
    played,
    surface,
    overlay,
    presentation,
    isFullscreen,
    playsElsewhere: elsewhere.isElsewhere,
  });
  const { setShowOverlay } = overlay;
  useEffect(() => {
    // Left open below the failure, it would be back with the picture, and without the focus.
    if (hasFailed) setShowOverlay(false);
  }, [hasFailed, setShowOverlay]);
  const isLeaving = departure.allowPlayerRemove;
  const isReady = isFullscreen && (!isTV || managed.isRouteTransitionReady) && !isLeaving;
  const overlayFocus = useOverlayFocus({
    overlay,
    seeking,
    isReady,
    trackPanelOpen,
    staysUp:
      isPaused || state.pendingSeekTime !== undefined || live.liveDrawerOpen || elsewhere.effectiveSeeking,
    logicalSessionRevision,
  });

  const togglePause = () => {
    if (!elsewhere.togglePauseElsewhere()) state.setIsPaused((isPaused) => !isPaused);
    showOverlayWithActivity();
  };
  usePlayRequests(isPaused, togglePause);
  const actions = useOverlayActions({
    played,
    engine,
    tracks,
    live,
    overlay,
    elsewhere,
    togglePause,
    toggleBackendPin: surface.toggleBackendPin,
    async enterPictureInPicture() {
      if (elsewhere.startPreparedPictureInPicture()) return;
      const player = state.videoPlayerRef.current;
      if (!(await requestAndroidPictureInPicture(player, engine.effectivePlayer)))
        showPlayerNotice(t('player.pictureInPictureUnavailable'));
    },
    minimizePlayer: departure.minimizePlayer,
  });
  const { handleBack } = usePlayerKeys({
    managed,
    state,
    played,
    overlay,
    entryFocus: overlayFocus.entryFocus,
    seeking,
    live,
    isFullscreen,
    isReady,
    hasFailed: hasFailed && !live.liveDrawerOpen,
    isHeldElsewhere: elsewhere.isHeldByAirPlay,
    trackPanelOpen,
    closeTrackPanel: tracks.closePanel,
    togglePause,
    leavePlayer: departure.leavePlayer,
  });
  const texts = usePlayerPlaybackPresentation({
    ...played,
    routeTitle: params.title,
    videoMetadata: state.videoMetadata,
  });
  usePlayerOrientation(isFullscreen);
  useKeepAwake(surface.shouldRender && !isPaused && !hasFailed && !surface.hasReachedEnd);

  const { confirmZapTarget } = live;
  const { streamId } = played;
  const { reportFirstFrame } = surface;
  return (
    <View style={styles.screen}>
      <VideoPlayer
        {...surface.events}
        active={surface.shouldRender}
        airPlayEnabled={elsewhere.airPlayRoute.usesKitPicker}
        audioDelayMs={tracks.audioDelayMs}
        allowInternalPlayerOverride={engine.transientPlayerType === 'native'}
        isLive={!played.canSeek}
        key={surface.surfaceKey}
        knownDuration={parts.durationMs}
        onChaptersChange={tracks.handleChaptersChange}
        onFirstFrame={() => {
          reportFirstFrame();
          elsewhere.completeRestoreFeedback();
          confirmZapTarget(streamId);
        }}
        onPlaceMissing={parts.onPlaceMissing}
        onPlaybackError={(message, failure) => {
          elsewhere.completeRestoreFeedback();
          surface.events.onPlaybackError(failure ?? message);
        }}
        onPlaybackRateChange={tracks.handlePlaybackRateSelection}
        onSurfaceTouch={isFullscreen && !overlay.showOverlay ? () => showOverlayWithActivity() : undefined}
        onTimingOffsetsChange={tracks.handleNativeTimingOffsetsChange}
        onTimingOffsetsSupportChange={tracks.reportTimingOffsetsSupport}
        onTracksChange={tracks.handleTracksChange}
        paused={state.isPaused || !surface.shouldRender}
        playbackRate={tracks.playbackRate}
        playerTypeOverride={engine.activePreferredPlayerType}
        ref={state.videoPlayerRef}
        seekPosition={parts.seekPosition}
        selectedAudioTrackStableKey={tracks.selectedAudioStableKey}
        selectedTextTrackStableKey={tracks.selectedTextStableKey}
        streamUrlOverride={parts.url}
        subtitleDelayMs={tracks.subtitleDelayMs}
      />
      <PlayerExternalPlaybackNotice
        airPlayActive={elsewhere.isAirPlayActive}
        compact={mode === 'mini'}
        pictureInPictureActive={elsewhere.isPreparedPictureInPictureActive}
        restoringInline={elsewhere.restoringInline}
      />
      {mode === 'mini' && (
        <PlayerMiniControls
          externalPlayback={elsewhere.effectiveExternalPlayback}
          onClose={departure.closeMiniPlayer}
          onRestore={departure.restorePlayer}
          onTogglePause={togglePause}
          paused={isPaused}
          title={texts.playbackTitle}
        />
      )}
      {mode === 'fullscreen' && (
        <FullscreenLayers
          actions={actions}
          handleBack={handleBack}
          airPlayPreparing={elsewhere.airPlayPreparing}
          isLeaving={isLeaving}
          isPaused={isPaused}
          isPlayerBackendPinned={engine.isPlayerBackendPinned}
          isReady={isReady}
          live={live}
          overlay={overlay}
          overlayFocus={overlayFocus}
          playbackStatus={elsewhere.externalStatus ?? playbackStatus}
          played={played}
          playerNotice={playerNotice}
          seeking={seeking}
          state={state}
          surface={surface}
          texts={texts}
          togglePause={togglePause}
          tracks={tracks}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
