import { expect, test } from 'vitest';
import { resolvePlaybackResumePosition } from './playbackCompletion';

const MINUTE = 60_000;

test.each([
  ['95 of 100 minutes', 95 * MINUTE, 100 * MINUTE, 0],
  ['a moment less', 95 * MINUTE - 1, 100 * MINUTE, 95 * MINUTE - 1],
  ['19 of 20 minutes', 19 * MINUTE, 20 * MINUTE, 0],
  ['ten minutes before the end of three hours', 170 * MINUTE, 180 * MINUTE, 170 * MINUTE],
  ['five minutes before it', 175 * MINUTE, 180 * MINUTE, 0],
  ['an unknown duration', 5 * MINUTE, 0, 5 * MINUTE],
])('%s: playback goes on at the right place', (_, position, duration, resumed) => {
  expect(resolvePlaybackResumePosition(position, duration)).toBe(resumed);
});
