import { expect, test } from 'vitest';
import type { EpgProgram } from '../library/epgTypes';
import { formatFavoriteEpgSubtitle, resolveFavoriteEpgInfo } from './favoriteEpgInfo';

const MINUTE = 60_000;
const program = (title: string, start: number, end: number): EpgProgram => ({
  id: title,
  channelId: 'one',
  title,
  start: start * MINUTE,
  end: end * MINUTE,
});
const favorite = { type: 'live', id: 'tv:live:1', libraryKey: 'tv:live:1', providerItemId: '1' } as const;
const channel = { id: 'tv:live:1', name: 'One', url: '', epgChannelId: ' one ' };
const epg = {
  '1': [],
  'tv:live:1': [program('of another guide', 0, 60)],
  one: [program('News', 0, 60), program('Film', 90, 180)],
};
const labels = { now: 'Now', next: 'Next', fallback: 'Live' };

test.each([
  ['in the middle', 30, 50, 'Now: News · Next: Film'],
  ['just before its end', 59.99, 95, 'Now: News · Next: Film'],
  ['in a gap', 70, undefined, 'Next: Film'],
  ['within the minute before the guide begins', -0.9, 0, 'Now: News · Next: Film'],
  ['long before the guide begins', -60, undefined, 'Next: News'],
  ['after it has run out', 999, 95, 'Now: Film'],
])('what is on, %s', (_, minute, progressPercent, subtitle) => {
  const info = resolveFavoriteEpgInfo({ favorite, channel, epg, nowMs: minute * MINUTE });
  expect([info?.progressPercent, formatFavoriteEpgSubtitle(info, labels)]).toEqual([
    progressPercent,
    subtitle,
  ]);
});

test('without the channel its own keys have to do, and films have no programme', () => {
  const info = resolveFavoriteEpgInfo({ favorite, epg, nowMs: 0 });
  expect(info?.currentTitle).toBe('of another guide');
  const film = resolveFavoriteEpgInfo({ favorite: { ...favorite, type: 'vod' }, channel, epg, nowMs: 0 });
  expect([film, formatFavoriteEpgSubtitle(film, labels)]).toEqual([null, 'Live']);
});
