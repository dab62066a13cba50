import { expect, test } from 'vitest';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { findPlaybackAlternatives } from './findPlaybackAlternatives';
import { playbackAlternativeIdentity } from './playbackAlternativeIdentity';

test.each([
  ['DE | Morning News HD', 'morning news'],
  ['Morning News (DE)', 'morning news'],
  ['Sport 1 FHD', 'sport 1'],
  ['Sport 1 [FHD]', 'sport 1'],
  ['Cinema Full-HD', 'cinema'],
  ['Cinema H.265', 'cinema'],
  ['Kids+', 'kids plus'],
  ['Nature HDR+', 'nature plus'],
  ['Nature [HDR+]', 'nature'],
  ['Travel HDR+X', 'travel x'],
  ['Ειδήσεις HD', 'ειδήσεις'],
  ['HD', ''],
])('"%s" is "%s"', (name, identity) => {
  expect(playbackAlternativeIdentity(name)).toBe(identity);
});

test('other sources of the same title and provider, each once', () => {
  const stream = (id: string, name: string, change: Partial<PlaybackStream> = {}): PlaybackStream => ({
    id,
    name,
    url: `http://tv/${id}`,
    type: 'live',
    providerId: 'tv',
    ...change,
  });
  const playing = stream('1', 'News HD');
  const candidates = [
    playing,
    stream('2', 'News FHD'),
    stream('3', 'News SD', { url: 'http://tv/2' }),
    stream('4', 'News', { providerId: 'other' }),
    stream('5', 'News', { type: 'movie' }),
    stream('6', 'News 24'),
    stream('7', 'DE | News', { url: '' }),
    stream('8', 'News 4K'),
    stream('9', 'News UHD'),
    stream('10', 'News'),
  ];
  expect(findPlaybackAlternatives(playing, candidates).map(({ id }) => id)).toEqual(['2', '8', '9']);
  expect(findPlaybackAlternatives(stream('1', 'HD'), candidates)).toEqual([]);
});
