import { expect, test } from 'vitest';
import type { EpgProgram } from '../../library/epgTypes';
import { buildLibraryKey } from '../../library/keys/libraryKey';
import { type FindChannels, queryEpgSearchResults } from './searchGuide';

const NOW = 1_000_000;
const program = (channelId: string, title: string, start: number): EpgProgram => ({
  id: `${channelId}${start}`,
  channelId,
  title,
  start,
  end: start + 100,
});

const asked: string[][] = [];
const findChannels: FindChannels = async (keys) => {
  asked.push([...keys]);
  const channel = (id: string, isAdult = false) => {
    const libraryKey = buildLibraryKey('p', 'live', id);
    return {
      id: libraryKey,
      libraryKey,
      providerId: 'p',
      providerName: 'P',
      providerItemId: id,
      name: id,
      url: id,
      isAdult,
    };
  };
  return new Map([
    ['one.de', channel('One')],
    ['late.de', channel('Late', true)],
  ]);
};

test('programmes that are not over are found by their titles, each with a channel that people may see', async () => {
  const epg = {
    'one.de': [program('one.de', 'Café am Ende', NOW - 200), program('one.de', 'Das CAFÉ', NOW - 50)],
    'late.de': [program('late.de', 'Café', NOW)],
    'unknown.de': [program('unknown.de', 'Café', NOW)],
    'other.de': [program('other.de', 'News', NOW)],
  };
  const search = { epg, search: ' cafe ', findChannels, limit: 10, nowMs: NOW };
  const locked = await queryEpgSearchResults({ ...search, canShowAdultResults: false });
  expect(locked.map(({ name, channelName }) => [name, channelName])).toEqual([['Das CAFÉ', 'One']]);
  expect(asked).toEqual([['one.de', 'late.de', 'unknown.de']]);
  expect(await queryEpgSearchResults({ ...search, canShowAdultResults: true })).toHaveLength(2);
  expect(await queryEpgSearchResults({ ...search, search: '  ', canShowAdultResults: true })).toEqual([]);
});
