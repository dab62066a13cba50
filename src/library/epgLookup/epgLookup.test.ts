/*
 * Pins down which guide keys a channel yields and in what order, and how a guide is narrowed by
 * channels or by time. `toBe` is used where the very same list or record has to come back,
 * `toEqual` where content is enough.
 */
import { expect, test } from 'vitest';
import type { EpgProgram, EpgRecord } from '../epgTypes';
import { buildLibraryKey } from '../keys/libraryKey';
import { filterEpgByChannels, pruneEpgByTimeWindow } from './epgFilters';
import { getEpgLookupKeysForChannel, getEpgProgramsForChannel } from './epgLookupKeys';

const program = (start: number, end: number): EpgProgram => ({
  id: 'x',
  channelId: 'c',
  title: '',
  start,
  end,
});

test('a channel is looked up by its guide ids, then by its own', () => {
  const key = buildLibraryKey('p', 'live', '101');
  const scoped = {
    epgChannelId: buildLibraryKey('p', 'live', 'bbc.uk'),
    tvgId: ' bbc.uk ',
    streamId: 101,
    providerItemId: '101',
    libraryKey: key,
    id: key,
  };
  // Each library key is followed by the id inside it; the trimmed `tvgId` and the repeated 101 add
  // nothing new.
  expect(getEpgLookupKeysForChannel(scoped)).toEqual(['p:live:bbc.uk', 'bbc.uk', '101', 'p:live:101']);

  const nested = buildLibraryKey('q', 'live', key);
  // Two layers are unwrapped in turn, while the blank `tvgId` and `NaN` yield no key.
  expect(getEpgLookupKeysForChannel({ tvgId: ' ', streamId: Number.NaN, id: nested })).toEqual([
    nested,
    key,
    '101',
  ]);
  expect(getEpgLookupKeysForChannel({ streamId: 0 })).toEqual(['0']);
});

test('the first list with programmes counts', () => {
  const epg: EpgRecord = { a: [], b: [program(0, 1)] };
  // "constructor" finds an inherited function, which is not a list, and `a` is empty, so `b` is
  // the first that counts.
  expect(getEpgProgramsForChannel(epg, { epgChannelId: 'constructor', tvgId: 'a', id: 'b' })).toBe(epg.b);
  expect(getEpgProgramsForChannel(epg, { id: 'c' })).toEqual([]);
});

test('a guide is cut down to channels, and copied only when something goes', () => {
  const epg: EpgRecord = { a: [program(0, 1)], b: [program(0, 1)] };
  expect(filterEpgByChannels(epg, [{ id: 'b' }])).toEqual({
    epg: { b: epg.b },
    usedFilter: true,
    keptChannelCount: 1,
    droppedChannelCount: 1,
  });
  expect(filterEpgByChannels(epg, [{ id: 'a' }, { id: 'b' }]).epg).toBe(epg);
  // An empty id yields no lookup key, which turns the filter off.
  expect(filterEpgByChannels(epg, [{ id: '' }])).toMatchObject({ usedFilter: false, keptChannelCount: 2 });
});

test('a guide is cut down to a time window', () => {
  const epg: EpgRecord = {
    kept: [program(0, 90), program(110, 200)],
    cut: [program(0, 89), program(100, 101)],
    gone: [program(Number.NaN, 100), program(111, 200)],
  };
  // The window runs from 90 to 110, both ends included: an end at 90 or a start at 110 stays, 89
  // and 111 go. A channel left without programmes loses its key.
  expect(pruneEpgByTimeWindow(epg, 100, 10, 10)).toEqual({
    epg: { kept: epg.kept, cut: [program(100, 101)] },
    keptProgramCount: 3,
    droppedProgramCount: 3,
  });
});
