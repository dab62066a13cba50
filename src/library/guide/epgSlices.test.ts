/*
 * Checks how a slice of a guide is merged and written. The merge tests work on plain arrays; the
 * others write through one connection and read back through another, both opened once and shared,
 * with the tables emptied before each test. Times are minutes counted from a fixed hour of the
 * current day.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { EpgProgram } from '../epgTypes';
import { clearEpgDatabase } from './deleteEpg';
import { getEpgDatabase, getEpgWriteDatabase } from './epgDatabase';
import { getProviderEpgUpdatedAt } from './epgFreshness';
import { mergeEpgProgramSlice } from './mergeEpgProgramSlice';
import { type EpgSliceOptions, replaceProviderEpgSlice } from './replaceProviderEpgSlice';

const MINUTE = 60_000;
/**
 * Ten o'clock UTC today: midnight plus 600 minutes.
 */
const TEN = Math.floor(Date.now() / 86_400_000) * 86_400_000 + 600 * MINUTE;

/**
 * `from` and `to` are minutes from `TEN` and may be negative or fractional. The id comes from
 * channel and start, so two programmes of one channel with the same start share it.
 */
function program(title: string, from: number, to: number, description = '', channelId = 'one'): EpgProgram {
  const start = TEN + from * MINUTE;
  return { id: `${channelId}_${start}`, channelId, title, description, start, end: TEN + to * MINUTE };
}

test.each([
  [
    'the longer description',
    [program('News', 0, 30, 'ten chars!')],
    [program('News', 0, 30, 'a longer text')],
    1,
  ],
  ['another case, 45 s apart', [program('News', 0, 30, 'kept')], [program('NEWS', 0.75, 30, 'same')], 0],
])('one programme told twice: %s', (_, existing, incoming, kept) => {
  // `kept` is an index into both lists joined: 1 picks the incoming programme, 0 the existing one.
  // In the second case the descriptions are equally long, and the existing one stays.
  expect(mergeEpgProgramSlice(existing, incoming)).toEqual([[...existing, ...incoming][kept]]);
});

test('programmes 61 s apart, or with another title between them, stay two', () => {
  const apart = [program('News', 0, 30), program('News', 61 / 60, 30)];
  expect(mergeEpgProgramSlice(apart, [])).toEqual(apart);
  // The two News are only 30 s apart; it is the Film at 15 s that keeps them from being merged.
  const between = [program('News', 0, 30), program('Film', 0.25, 30), program('News', 0.5, 30)];
  expect(mergeEpgProgramSlice([], between)).toEqual(between);
});

let reader: SqlDatabase;
let writer: SqlDatabase;
beforeAll(async () => {
  reader = await getEpgDatabase();
  writer = await getEpgWriteDatabase();
});
beforeEach(() => clearEpgDatabase(reader));

const stored = () =>
  reader.all(
    'SELECT channel_key, title, description, expires_at FROM epg_programs ORDER BY channel_key, start',
  );

/**
 * By default a write covers channel `one` for two hours from `TEN`. Its rows expire at 1,000 +
 * 3,000,000,000,000, which is the default in `row`.
 */
function write(programs: EpgProgram[], options: Partial<EpgSliceOptions> = {}) {
  return replaceProviderEpgSlice(writer, {
    providerId: 'p',
    programs,
    channelKeys: ['one'],
    windowStartMs: TEN,
    windowEndMs: TEN + 120 * MINUTE,
    timestamp: 1000,
    ttlMs: 3_000_000_000_000,
    ...options,
  });
}
const row = (title: string, description = '', expires_at = 3_000_000_001_000, channel_key = 'one') => ({
  channel_key,
  title,
  description,
  expires_at,
});

test('a slice replaces what its channels have in the window, and nothing else', async () => {
  const all = { channelKeys: [], windowStartMs: 0, windowEndMs: Number.MAX_SAFE_INTEGER };
  const before = [program('Early', -90, -30), program('Across', -30, 30), program('Other', 0, 60, '', 'two')];
  expect(await write(before, all)).toBe(3);
  const ignored = [program('Stranger', 0, 30, '', 'two'), program('Far', 200, 230)];
  // Only New counts: Stranger's channel is not listed, and Far starts 80 minutes after the
  // window's end. Across goes although it began before the window, because it reaches into it;
  // Early ended before it and stays.
  expect(await write([program('New', 30, 60), ...ignored], { timestamp: 2000 })).toBe(1);
  expect(await stored()).toEqual([
    row('Early'),
    row('New', '', 3_000_000_002_000),
    row('Other', '', undefined, 'two'),
  ]);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBe(2000);

  expect(await write([], { channelKeys: [''] })).toBe(0);
  expect(await stored()).toHaveLength(3);
  // A slice without programmes still clears its window, so New goes.
  expect(await write([])).toBe(0);
  expect(await stored()).toEqual([row('Early'), row('Other', '', undefined, 'two')]);
});

test('a slice that preserves adds to the window and can leave the time stamp', async () => {
  await write([program('News', 0, 30, 'a long description'), program('Film', 30, 60)]);
  const archive = { preserveExisting: true, updateFreshness: false, timestamp: 2000 };
  // All three rows of the merged window are written anew, so Film gets the later expiry too,
  // though the slice does not mention it. News keeps its longer description.
  expect(await write([program('News', 0, 30, 'short'), program('Late', 60, 90)], archive)).toBe(3);
  const later = 3_000_000_002_000;
  expect(await stored()).toEqual([
    row('News', 'a long description', later),
    row('Film', '', later),
    row('Late', '', later),
  ]);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBe(1000);
});

test('a slice that is no longer wanted changes nothing, at whatever step that shows', async () => {
  await write([program('Old', 0, 30)]);
  // Each round lets the write pass one more check before it is told to stop, so every check is
  // once the one that cancels. The loop ends with the first write that is not cancelled.
  for (let steps = 0; ; steps++) {
    let left = steps;
    const result = write([program('New', 30, 60)], {
      preserveExisting: true,
      shouldContinue: () => left-- > 0,
    });
    // Any other error ends the loop as well; the last expectation then shows whether New was
    // really stored.
    if (
      await result.then(
        () => true,
        (error) => error.name !== 'XmltvImportCancelledError',
      )
    )
      break;
    expect(await stored()).toEqual([row('Old')]);
  }
  expect(await stored()).toEqual([row('Old'), row('New')]);
});
