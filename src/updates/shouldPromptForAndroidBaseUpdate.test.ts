/*
 * Checks which codes count as package versions and when a whole new package is offered, trying
 * each row once with metadata and once without.
 */
import { expect, test } from 'vitest';
import {
  normalizeAndroidVersionCode,
  shouldPromptForAndroidBaseUpdate,
} from './shouldPromptForAndroidBaseUpdate';

test('a version code is a whole number above 0', () => {
  const codes = [401, 401.9, ' 401', '+401 beta', 0, -3, '0', 'beta 401', '', Number.NaN, null, undefined];
  // Numbers are floored and text is read up to its first non-digit, so the first four codes give
  // 401; the other eight give null.
  expect(codes.map(normalizeAndroidVersionCode)).toEqual([...[401, 401, 401, 401], ...Array(8).fill(null)]);
});

test.for<
  [offered: number | string | undefined, installed: number | null, runtimes: string[], prompts: boolean]
>([
  [401, 400, ['1.0', '1.0'], true],
  ['400', 400, ['1.0', '1.1'], false],
  [399, 400, ['1.0', '1.1'], false],
  [401, null, ['1.0', ' 1.0 '], true],
  [401, null, ['1.0', '1.1'], true],
  [401, null, ['1.0', ''], false],
  [401, null, ['', '1.0'], false],
  [undefined, 400, ['1.0', '1.1'], true],
  [0, 400, ['1.0', '1.0'], false],
  [undefined, null, ['1.0', ''], false],
])('package %s for an app of %s, with the runtimes %s: %s', ([offered, installed, runtimes, prompts]) => {
  const [running = '', wanted] = runtimes;
  const metadata = { androidVersionCode: offered, runtimeVersion: wanted };
  expect(shouldPromptForAndroidBaseUpdate(running, metadata, installed)).toBe(prompts);
  // Without metadata the answer is false, whatever the row expects.
  expect(shouldPromptForAndroidBaseUpdate(running, null, installed)).toBe(false);
});
