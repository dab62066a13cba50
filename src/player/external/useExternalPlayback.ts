/*
 * Joins the player in the app, the player kit's own AirPlay and the two prepared ways into one
 * picture of the playback. The stream and the device decide the strategies; the hooks below report
 * what is active, and position, pause and buffering are derived from the app or the other screen
 * accordingly. While a prepared way plays, its position is written back to the app's progress, and
 * the returned commands go to its controller.
 */
import { useEffect, useMemo } from 'react';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { preparedAirPlay, preparedPictureInPicture } from '../../native/preparedPlayback';
import { playerPresentation } from '../../state/playback/playerPresentation';
import type { PlaybackProgress } from '../media/PlaybackProgress';
import type { VideoMetadata } from '../media/VideoMetadata';
import { deriveEffectivePlaybackState } from './deriveEffectivePlaybackState';
import { deriveVLPlayerKitAirPlayExternalUrl } from './deriveVLPlayerKitAirPlayExternalUrl';
import { describePlayedStream } from './describePlayedStream';
import { type PreparedPlaybackInput, usePreparedPlayback } from './prepared/usePreparedPlayback';
import { resolveIOSAirPlayStrategy } from './resolveIOSAirPlayStrategy';
import { resolveIOSPictureInPictureStrategy } from './resolveIOSPictureInPictureStrategy';
import { useDirectAirPlay } from './useDirectAirPlay';
import { useExternalPlaybackRestoreFeedback } from './useExternalPlaybackRestoreFeedback';

/**
 * The hook supplies these three itself, so callers must not pass them.
 */
type OfPlaybackItself = 'usesPlayerKit' | 'withRestoreFeedback' | 'completeRestoreFeedback';

export interface ExternalPlaybackInput extends Omit<PreparedPlaybackInput, OfPlaybackItself> {
  platformOS: string;
  isTV: boolean;
  effectivePlayer: PlayerType;
  videoMetadata: VideoMetadata | null;
  playbackProgress: PlaybackProgress;
  /** The player in the app waits for data, or for its next try. */
  isBuffering: boolean;
  hasFailed: boolean;
  playbackSurfaceActive: boolean;
}

/**
 * A playback status outside this list, or none, means that the device is not showing the stream
 * yet or any longer.
 */
const PLAYED_BY_AIRPLAY = ['external-active', 'seeking', 'seek-ready', 'paused', 'playing'];

/** What people see of the playback wherever it runs: in the app, in the system's small window or on an AirPlay device. */
export function useExternalPlayback(input: ExternalPlaybackInput) {
  const { effectivePlayer, playbackProgress, pendingSeekTime } = input;
  const { currentTimeRef, setPlaybackProgress } = input;
  const strategies = useStrategies(input);
  const isVisible = input.presentationMode !== 'hidden';
  const isIOSMobile = input.platformOS === 'ios' && !input.isTV;
  // The key changes with the session, the stream or the address, which ends the hint for the old
  // one. As JSON, the parts cannot run together: "a", "bc" and "ab", "c" give different keys.
  const { restoringInline, ...feedback } = useExternalPlaybackRestoreFeedback({
    enabled: isIOSMobile,
    active: isVisible && input.playbackSurfaceActive && input.sourceUrl !== '' && !input.hasFailed,
    sourceKey: JSON.stringify([input.logicalSessionRevision, input.streamId, input.sourceUrl]),
  });
  const usesPlayerKit = effectivePlayer === 'vlplayer';
  // The feedback of the hook above goes in with the input, so a restore started by a controller
  // can show the hint.
  const prepared = usePreparedPlayback({ ...input, ...feedback, usesPlayerKit });
  const { airPlay, pictureInPicture, controllers } = prepared;
  const usesKitAirPlay = strategies.airPlay === 'vlplayer-direct';
  const isKitAirPlayActive = useDirectAirPlay({
    ...input,
    isEnabled: usesKitAirPlay && isVisible,
    isIOSMobile,
  });

  const airPlayStatus = airPlay?.state.status ?? 'idle';
  // Preparation counts as held already; a restore does not, because the stream is on its way back.
  const isHeldByAirPlay = airPlayStatus !== 'idle' && airPlayStatus !== 'restoring';
  const isPreparedPictureInPictureActive = pictureInPicture?.state.status === 'active';
  // Session and playback both have to say so: an active session without a playback record is not
  // enough.
  const isPreparedAirPlayExternalActive =
    airPlayStatus === 'external-active' && PLAYED_BY_AIRPLAY.includes(airPlay?.playback?.status ?? '');
  // If both were active, the small window's playback would be the one used.
  const effective = deriveEffectivePlaybackState({
    localPaused: input.isPaused,
    localBuffering: input.isBuffering,
    localPositionMs: playbackProgress.currentTime,
    localDurationMs: playbackProgress.duration,
    preparedExternalActive: isPreparedPictureInPictureActive || isPreparedAirPlayExternalActive,
    preparedState: (isPreparedPictureInPictureActive ? pictureInPicture : airPlay)?.playback ?? null,
  });
  const { effectiveExternalPlayback, effectiveSeeking, effectivePositionMs, effectiveDurationMs } = effective;

  // The kit's AirPlay counts here, but not in effectiveExternalPlayback, so its position is not
  // written back below.
  const isElsewhere = effectiveExternalPlayback || isKitAirPlayActive;
  useEffect(() => playerPresentation.dispatch({ type: 'external', active: isElsewhere }), [isElsewhere]);
  // Covers a seek asked for in the app and one still running on the other screen.
  const isOnItsWay = pendingSeekTime !== undefined || effectiveSeeking;
  // Keeps the same object while both numbers stay the same. A new one at each render would run the
  // effect below again, which sets state and renders again, without end.
  const shown = useMemo(
    () => ({ currentTime: effectivePositionMs, duration: effectiveDurationMs }),
    [effectivePositionMs, effectiveDurationMs],
  );
  useEffect(() => {
    if (!effectiveExternalPlayback) return;
    currentTimeRef.current = shown.currentTime;
    // During a seek the progress is left alone, so an old position does not overwrite the target;
    // the reference above follows regardless.
    if (!isOnItsWay) setPlaybackProgress(shown);
  }, [effectiveExternalPlayback, isOnItsWay, shown, currentTimeRef, setPlaybackProgress]);

  // Pause wins over buffering: a paused stream that also waits for data shows as paused.
  const statusThere = (): 'paused' | 'buffering' | 'playing' => {
    if (effective.effectivePaused) return 'paused';
    return effective.effectiveBuffering ? 'buffering' : 'playing';
  };
  // The small window comes first, as for the playback above. Null means that the app's own player
  // is in charge, and the commands below then return false.
  const activeController =
    (isPreparedPictureInPictureActive && controllers.pictureInPicture) ||
    (isPreparedAirPlayExternalActive && controllers.airPlay) ||
    null;
  return {
    ...effective,
    /** Leaving the player does not end the playback. */
    isElsewhere,
    /** How it plays on the other screen. */
    externalStatus: effectiveExternalPlayback ? statusThere() : null,
    restoringInline,
    /** Call it with the first frame, and with an error. */
    completeRestoreFeedback: feedback.completeRestoreFeedback,
    isPreparedPictureInPictureActive,
    isAirPlayActive: isKitAirPlayActive || isPreparedAirPlayExternalActive,
    supportsAirPlay: strategies.airPlay !== 'unavailable' && !pictureInPicture?.hasOwner,
    airPlayRoute: {
      usesKitPicker: usesKitAirPlay,
      preparedSessionId: (isHeldByAirPlay && !usesKitAirPlay && airPlay?.state.sessionId) || null,
    },
    airPlayPreparing: airPlayStatus === 'capturing-snapshot' || airPlayStatus === 'preparing',
    /** AirPlay has the stream, or is about to: the player stays on it. */
    isHeldByAirPlay,

    toggleAirPlayPreparation(): void {
      // With "vlplayer-direct" this does nothing, since the kit's own picker leads to AirPlay
      // there.
      if (strategies.airPlay === 'prepared-hls') void controllers.airPlay?.toggle();
    },
    /** False: the device prepares nothing for its small window. What becomes of the preparation, people are told. */
    startPreparedPictureInPicture(): boolean {
      // The strategy is passed on even when it is "unavailable". The start is not awaited, so true
      // says only that a controller exists.
      void controllers.pictureInPicture?.start(strategies.pictureInPicture);
      return controllers.pictureInPicture !== null;
    },
    /** False: the player in the app has to do it. */
    seekElsewhere(positionMs: number): boolean {
      // Returns before the seek is done; true means that the command was handed over.
      void activeController?.seek(positionMs);
      return activeController !== null;
    },
    /** False: the player in the app has to do it. */
    togglePauseElsewhere(): boolean {
      // Sends the opposite of what is shown: while it plays, setPaused gets true.
      void activeController?.setPaused(!effective.effectivePaused);
      return activeController !== null;
    },
  };
}

function useStrategies({
  sourceUrl,
  videoMetadata,
  platformOS,
  isTV,
  effectivePlayer,
}: ExternalPlaybackInput) {
  // Both strategies depend on these five values alone; the native modules are fixed when their
  // file loads, so they need no place in the list.
  return useMemo(() => {
    const facts = { ...describePlayedStream(sourceUrl, videoMetadata), platformOS, isTV, effectivePlayer };
    return {
      airPlay: resolveIOSAirPlayStrategy({
        ...facts,
        vlPlayerExternalUrl: deriveVLPlayerKitAirPlayExternalUrl(sourceUrl),
        canPrepareHls: preparedAirPlay !== null,
      }),
      pictureInPicture: resolveIOSPictureInPictureStrategy({
        ...facts,
        directAVPlayerUrl: sourceUrl,
        canPrepareHls: preparedPictureInPicture !== null,
      }),
    };
  }, [sourceUrl, videoMetadata, platformOS, isTV, effectivePlayer]);
}
