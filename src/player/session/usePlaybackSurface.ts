import { useEffect, useReducer, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { platformOS } from '../../core/device/runtimePlatform';
import { mediaRelay } from '../../native/mediaRelay';
import { useIPTVParental } from '../../state';
import type { PlayerPresentationState } from '../../state/playback/transitionPlayerPresentation';
import { usePlayerBackendFallback } from '../backend/usePlayerBackendFallback';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import type { VideoMetadata } from '../media/VideoMetadata';
import { isAppleNativeSurfaceAvailable, stopAllStrataTSNativePlayback } from '../surface/strataTSPlayerCalls';
import { isAbsenceError, normalizePlaybackErrorMessage, type PlaybackError } from '../watch/playbackErrors';
import { usePlaybackFirstFrameWatchdog } from '../watch/usePlaybackFirstFrameWatchdog';
import { ownsNativeLiveReconnect, usePlaybackReconnect } from '../watch/usePlaybackReconnect';
import { usePlayerPlaybackEntryController } from '../watch/usePlayerPlaybackEntryController';
import { usePlayerProgressController } from '../watch/usePlayerProgressController';
import { useEngineSwitch } from './useEngineSwitch';
import { useFailureRecovery } from './useFailureRecovery';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';
import type { PlayerEngine } from './usePlayerEngine';
import type { RecordingParts } from './useRecordingParts';
import { useResumeOnNewSurface } from './useResumeOnNewSurface';
import type { StreamTracks } from './useStreamTracks';

interface PlaybackSurfaceInput {
  state: PlaybackState;
  played: PlayedStream;
  parts: Pick<RecordingParts, 'number' | 'placeOf' | 'noteLoad' | 'leaveOutMinute'>;
  engine: PlayerEngine;
  tracks: Pick<StreamTracks, 'setTrackPanelMode' | 'resetTrackState'>;
  presentation: Pick<PlayerPresentationState, 'mode' | 'params'>;
  showOverlayWithActivity: PlayerOverlayController['showOverlayWithActivity'];
  showPlayerNotice(text: string): void;
}

/** Keeps the current stream playing on the one surface, or says why it does not. */
export function usePlaybackSurface(input: PlaybackSurfaceInput) {
  const { state, played, parts, engine, tracks, presentation } = input;
  const { showOverlayWithActivity, showPlayerNotice } = input;
  const { streamId, streamUrl, canSeek, playbackDuration } = played;
  const { effectivePlayer } = engine;
  const { t } = useTranslation();
  const { lockedChannels } = useIPTVParental();
  const isVisible = presentation.mode !== 'hidden';
  const shouldRender = isVisible && state.playbackSurfaceActive && streamUrl !== '';

  const entry = usePlayerPlaybackEntryController({
    ...played,
    isFocused: isVisible,
    lockedChannels,
    routeTitle: presentation.params?.title,
    onEntryStart() {
      reconnect.resetForNewStream();
      state.androidNativePlaybackErrorRef.current = { key: '', count: 0 };
      state.setPlaybackSurfaceActive(true);
    },
    onEntryReady({ resumePosition = 0 }) {
      state.beginAt(resumePosition);
      showOverlayWithActivity({ focusOverlay: false });
    },
  });
  const { initialResumeSeekRef, placeKey } = entry;
  const progress = usePlayerProgressController({
    ...state,
    ...entry,
    canSeek,
    streamId,
    knownDuration: played.catchup?.durationMs,
  });

  const showPlaybackError = (error: PlaybackError) =>
    state.setPlaybackErrorMessage(normalizePlaybackErrorMessage(error, t));
  const nativeLiveReconnect = ownsNativeLiveReconnect({
    supportsNativeLiveReconnect: engine.effectiveCapabilities.supportsNativeLiveReconnect,
    isLive: !canSeek,
    streamUrl,
  });
  const reconnect = usePlaybackReconnect({
    isFocused: isVisible,
    isPaused: state.isPaused || progress.hasReachedEnd,
    streamId,
    streamUrl,
    nativeLiveReconnect,
    onPlaybackFailed: showPlaybackError,
  });
  const hasFailed = reconnect.playbackStatus === 'failed';

  const playerKey = [
    reconnect.reconnectNonce,
    state.surfaceRestarts,
    effectivePlayer,
    engine.activePreferredPlayerType,
    shouldRender,
  ].join(':');
  useResumeOnNewSurface({
    ...state,
    surfaceKey: playerKey,
    streamId,
    canSeek,
    playbackDuration,
    initialResumeSeekRef,
  });
  // Where another part goes on is known to whoever has asked for it.
  const surfaceKey = `${playerKey}:${parts.number}`;
  const firstFrameKey = `${streamId}:${surfaceKey}`;
  const [shownKey, setShownKey] = useState('');
  // A stream that is opened again has the same key, and shows nothing yet.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the frame goes with its surface
  useEffect(() => () => setShownKey(''), [firstFrameKey]);
  const awaitsFirstFrame = shouldRender && !state.isPaused && !hasFailed && shownKey !== firstFrameKey;
  // Until a provider lets the player in, which may take seconds after another stream, there is nothing to show.
  const [openings, noteOpening] = useReducer((openings: number) => openings + 1, 0);
  useEffect(() => mediaRelay.subscribe(noteOpening), []);
  const waitKey = `${firstFrameKey}:${openings}`;
  usePlaybackFirstFrameWatchdog({
    active: awaitsFirstFrame && !nativeLiveReconnect,
    sessionKey: waitKey,
    onFailure() {
      state.setPlaybackErrorMessage(t('player.noVideoAfterTenSeconds'));
      reconnect.setPlaybackFailed('firstFrameTimeout');
    },
  });

  const engineSwitch = useEngineSwitch({
    state,
    engine,
    closeTrackPanel: () => tracks.setTrackPanelMode(null),
    resetTrackState: tracks.resetTrackState,
    resetForNewStream: reconnect.resetForNewStream,
    showOverlayWithActivity,
    showPlayerNotice,
  });
  const { handlePlaybackError } = usePlayerBackendFallback({
    ...state,
    ...played,
    ...reconnect,
    ...engineSwitch,
    platformOS,
    effectivePlayer,
    playerEngineOptions: engine.playerEngineOptions,
    transientPlayerType: engine.transientPlayerType,
    hasAppleSurface: isAppleNativeSurfaceAvailable(platformOS),
    awaitsFirstFrame,
    firstFrameKey: waitKey,
    showPlaybackError,
    showPlayerNotice,
    t,
  });
  const recovery = useFailureRecovery({
    ...engineSwitch,
    state,
    played,
    reconnect,
    awaitsFirstFrame,
    showPlaybackError,
    showOverlayWithActivity,
  });

  return {
    ...engineSwitch,
    ...recovery,
    placeKey,
    noteEntry: entry.noteEntry,
    playbackStatus: reconnect.playbackStatus,
    hasFailed,
    hasReachedEnd: progress.hasReachedEnd,
    awaitsFirstFrame,
    shouldRender,
    surfaceKey,
    /** Nothing plays until the player is opened again. */
    stopPlaybackSurface(): void {
      stopAllStrataTSNativePlayback();
      state.videoPlayerRef.current?.stop();
      reconnect.clearReconnectTimer();
      state.setPlaybackSurfaceActive(false);
      state.setPendingSeekTime(undefined);
    },
    reportFirstFrame(): void {
      setShownKey(firstFrameKey);
      recovery.noteFirstFrame();
      state.setPlaybackErrorMessage(null);
      reconnect.setPlaybackPlaying();
    },
    events: {
      onVideoLoad(media: VideoMetadata): void {
        noteOpening();
        parts.noteLoad(media);
        progress.handleVideoLoad(media);
      },
      onProgress(report: Parameters<typeof progress.handlePlayerProgress>[0]): void {
        const place = parts.placeOf(report);
        if (place) progress.handlePlayerProgress(place);
        reconnect.reportProgress();
        if (effectivePlayer === 'native') state.androidNativePlaybackErrorRef.current = { key: '', count: 0 };
      },
      async onPlaybackError(error: PlaybackError): Promise<void> {
        if (recovery.replacesLink(error)) return;
        const hasPlayed = shownKey === firstFrameKey;
        const mayLackMinute = played.catchup && !hasPlayed && isAbsenceError(error);
        if (mayLackMinute && (await parts.leaveOutMinute())) return;
        recovery.noteError(error, hasPlayed);
        handlePlaybackError(error);
      },
    },
  };
}

export type PlaybackSurface = ReturnType<typeof usePlaybackSurface>;
