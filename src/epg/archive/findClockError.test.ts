import { expect, test } from 'vitest';
import { findClockError } from './findClockError';

const HOUR = 3_600_000;
const DAY = Array.from({ length: 24 }, (_, hour) => `Programme ${hour}`);
const NEWS = Array(24).fill('News');

const guide = (titles: readonly string[], firstHour = 0) =>
  titles.map((title, index) => {
    const start = (firstHour + index) * HOUR;
    return { id: String(start), channelId: 'one', title, start, end: start + HOUR };
  });

test.each([
  ['the same times', guide(DAY), DAY, 0],
  ['two hours more', guide(DAY, 2), DAY, 2],
  ['an hour less, and the same every day', guide([...DAY, ...DAY, ...DAY], -25), DAY, -1],
  ['the same every hour', guide([...NEWS, ...NEWS, ...NEWS], -24), NEWS, 0],
  ['another guide with one title in common', guide(['Talk', 'Sport', 'Programme 0']), DAY, 0],
  ['nothing', [], DAY, 0],
])('%s', (_, listed, documented, hours) => {
  expect(findClockError(listed, guide(documented))).toBe(hours * HOUR);
});
