/*
 * Checks how a report of the external player and the local state become one. Each row holds a
 * report, the single flag it should set, and further values that matter; an empty string means
 * that no flag is set.
 */
import { expect, test } from 'vitest';
import type { PreparedPlayback } from '../../native/preparedPlayback';
import { deriveEffectivePlaybackState, type EffectivePlaybackState } from './deriveEffectivePlaybackState';

/**
 * The position of -7 shows which path was taken: local playback turns it into 0, while an external
 * report without a usable position passes it on unchanged.
 */
const LOCAL = { localPaused: false, localBuffering: true, localPositionMs: -7, localDurationMs: 90 };

test.each<[external: PreparedPlayback | null, shown: string, Partial<EffectivePlaybackState>]>([
  [null, 'buffering', { effectivePositionMs: 0, effectiveDurationMs: 90 }],
  [{ status: 'playing', absolutePositionMs: Number.NaN }, 'playing', { effectivePositionMs: -7 }],
  [{ status: 'playing', originalDurationMs: 0 }, 'playing', { effectiveDurationMs: 90 }],
  [{ status: 'paused', desiredTransportIntent: 'playing' }, 'playing', {}],
  [{ status: 'playing', paused: true, isPlaybackLikelyToKeepUp: false }, 'paused', {}],
  [{ status: 'playing', isPlaybackLikelyToKeepUp: false }, 'buffering', { effectiveSeeking: false }],
  [{ status: 'seeking' }, 'buffering', { effectiveSeeking: true }],
  [{ status: 'stopped' }, '', {}],
])('%j is shown as %s', (preparedState, shown, details) => {
  const state = deriveEffectivePlaybackState({ ...LOCAL, preparedState, preparedExternalActive: true });
  const flags = [
    state.effectivePaused && 'paused',
    state.effectiveBuffering && 'buffering',
    state.effectivePlaying && 'playing',
  ];
  // Joining the flags also proves that no two are set at once.
  expect(flags.filter(Boolean).join()).toBe(shown);
  expect(state).toMatchObject({ ...details, effectiveExternalPlayback: preparedState !== null });
});
