/*
 * Chooses whose state people see: that of the external player if it is active and has reported,
 * else that of the local one. Nothing is kept between calls. In both cases paused, buffering and
 * playing exclude each other, and unusable numbers are replaced.
 */
import type { PreparedPlayback } from '../../native/preparedPlayback';
import { finiteNonNegative } from './finiteNonNegative';

/** What people see of the playback, wherever it runs. Times are milliseconds. */
export interface EffectivePlaybackState {
  effectivePaused: boolean;
  effectivePlaying: boolean;
  effectiveBuffering: boolean;
  effectiveSeeking: boolean;
  effectivePositionMs: number;
  effectiveDurationMs: number;
  effectiveExternalPlayback: boolean;
}

export interface LocalPlayback {
  localPaused: boolean;
  localBuffering: boolean;
  localPositionMs: number;
  localDurationMs: number;
}

/**
 * In these states playing is false even without pause or buffering, so 'stopped' alone sets none
 * of the three flags.
 */
const ENDED = ['failed', 'external-ended', 'stopped'];

export function deriveEffectivePlaybackState(
  input: LocalPlayback & { preparedExternalActive: boolean; preparedState: PreparedPlayback | null },
): EffectivePlaybackState {
  const { localPaused, localBuffering, localPositionMs, preparedState: external } = input;
  const localDurationMs = finiteNonNegative(input.localDurationMs) ?? 0;
  if (!input.preparedExternalActive || !external)
    return {
      effectivePaused: localPaused,
      effectivePlaying: !localPaused && !localBuffering,
      effectiveBuffering: localBuffering,
      effectiveSeeking: false,
      effectivePositionMs: finiteNonNegative(localPositionMs) ?? 0,
      effectiveDurationMs: localDurationMs,
      effectiveExternalPlayback: false,
    };

  const { status, desiredTransportIntent: intent } = external;
  // An intent outweighs both the status and the paused flag: status 'paused' with intent 'playing'
  // counts as not paused.
  const isPaused = intent ? intent === 'paused' : status === 'paused' || external.paused === true;
  const isSeeking = status === 'seeking';
  // Pause wins over buffering. Only an explicit false counts as a stall; a missing value does not.
  const isBuffering = !isPaused && (isSeeking || external.isPlaybackLikelyToKeepUp === false);
  // A position of 0 is valid and kept, hence `??`. A duration of 0 says nothing, hence `||`: 0
  // from outside with 90 here gives 90.
  return {
    effectivePaused: isPaused,
    effectivePlaying: !isPaused && !isBuffering && !ENDED.includes(status),
    effectiveBuffering: isBuffering,
    effectiveSeeking: isSeeking,
    effectivePositionMs: finiteNonNegative(external.absolutePositionMs) ?? localPositionMs,
    effectiveDurationMs: finiteNonNegative(external.originalDurationMs) || localDurationMs,
    effectiveExternalPlayback: true,
  };
}
