import { expect, test } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import { createStalkerEpisodeStreamResolver } from './episodeStreamResolvers';
import { normalizeSeriesInfoSeasons, resolveSeriesInfoRequestId } from './normalizeSeriesInfoSeasons';
import { hasExplicitEmptySeriesInfo, resolveSeriesSeasonCount } from './seriesSeasonCount';

const XTREAM: ProviderProfile = {
  id: 'p1',
  name: 'Home',
  type: 'xtream',
  url: 'http://tv.example/ ',
  username: 'an na',
  password: 'p&w',
};
const SHARED: ProviderProfile = { id: 'p1', name: 'Home', type: 'linkvane' };
const SERIES = { id: '7', providerItemId: '7' };

test('the seasons of a player-API reply come with playable episodes in order', () => {
  const reply = {
    info: { name: 'The Ferry' },
    seasons: [{ id: 90, season_number: 1, episode_count: 2, name: 'Season 1' }],
    episodes: {
      2: [{ id: '21', episode_num: 1, title: 'Return', container_extension: '.mkv', season: 1 }],
      1: [
        { id: '12', episode_num: 2 },
        { id: '11', episode_num: '1', title: 'Start' },
      ],
    },
  };
  const seasons = normalizeSeriesInfoSeasons(reply, XTREAM, SERIES);
  expect(
    seasons.map(({ id, name, episodes }) => [
      id,
      name,
      episodes.map((each) => [each.name, each.id, each.streamUrl]),
    ]),
  ).toEqual([
    [
      'p1:series:7_s1',
      'Season 1',
      [
        ['Start', 'p1:episode:11', 'http://tv.example/series/an%20na/p%26w/11.mp4'],
        ['Episode 2', 'p1:episode:12', 'http://tv.example/series/an%20na/p%26w/12.mp4'],
      ],
    ],
    [
      'p1:series:7_s2',
      'Season 2',
      [['Return', 'p1:episode:21', 'http://tv.example/series/an%20na/p%26w/21.mkv']],
    ],
  ]);
});

test('an episode has the number that its title says where its server counts what is there', () => {
  const episodes = ['The Ferry - S01E01', 'The Ferry - S01E02', 'The Ferry - S01E04', 'Best of S02E09'].map(
    (title, index) => ({ id: `${index + 1}`, episode_num: index + 1, title, season: 1 }),
  );
  const [season] = normalizeSeriesInfoSeasons({ episodes: { 1: episodes } }, XTREAM, SERIES);
  expect(season?.episodes.map(({ id, episodeNumber }) => [id.split(':')[2], episodeNumber])).toEqual([
    ['1', 1],
    ['2', 2],
    ['3', 4],
    ['4', 4],
  ]);
});

test.each([
  [
    'a season object with its own id',
    { seasons: [{ id: 5, name: 'Season 4', episodes: [{ id: 9 }] }] },
    [[4, '9', 'mp4']],
  ],
  ['an id that is a file name', { episodes: [{ id: '12345.MKV' }] }, [[1, '12345', 'MKV']]],
  ['a dot that begins no extension', { episodes: [{ id: '1.5' }] }, [[1, '1.5', 'mp4']]],
  ['a web address as id', { episodes: [{ id: 'http://h.example/a/777.php?x=1' }] }, [[1, '777', 'php']]],
  ['a web address that names no file', { episodes: [{ id: 'http://h.example/a/777' }] }, []],
  ['"0" in place of an id', { episodes: [{ id: '0', episode_id: 8 }] }, [[1, '8', 'mp4']]],
  [
    'one episode in two lists',
    { episodes: [{ id: 8 }], data: { episodes: [{ id: '8' }, { id: 9 }] } },
    [
      [1, '8', 'mp4'],
      [1, '9', 'mp4'],
    ],
  ],
  ['"__proto__" as season', JSON.parse('{"episodes":{"__proto__":[{"id":1}]}}'), [[1, '1', 'mp4']]],
])('%s', (_, reply, expected) => {
  const seasons = normalizeSeriesInfoSeasons(reply, XTREAM, SERIES);
  expect(
    seasons.flatMap(({ seasonNumber, episodes }) =>
      episodes.map((episode) => [seasonNumber, episode.providerItemId, episode.containerExtension]),
    ),
  ).toEqual(expected);
});

test('an episode of a share link needs an address of its own', () => {
  const reply = {
    episodes: [
      { id: 1, stream_url: 'relative/1.mp4', url: 'http://h.example/1.mp4' },
      { id: 2, stream_url: 'https://h.example/2.mp4' },
    ],
  };
  const [season] = normalizeSeriesInfoSeasons(reply, SHARED, SERIES);
  expect(season?.episodes.map((episode) => episode.streamUrl)).toEqual(['https://h.example/2.mp4']);
});

test('a portal episode is found by its season and number, or by its own id', () => {
  const reply = {
    episodes: [
      {
        id: 'stalker-season-x',
        season: 2,
        episode_num: 2,
        cmd: '/m.mpg',
        stalkerSeasonId: '901',
        stalkerEpisodeNumber: 2,
      },
      { id: '44', season: 3 },
    ],
  };
  const resolver = createStalkerEpisodeStreamResolver(SHARED, '12');
  const seasons = normalizeSeriesInfoSeasons(reply, SHARED, SERIES, resolver);
  expect(seasons.flatMap(({ episodes }) => episodes.map((episode) => episode.playbackLocator))).toEqual([
    {
      source: 'stalker-api',
      section: 'series',
      remoteId: '901',
      command: '/m.mpg',
      seriesId: '12',
      episodeId: 'stalker-season-x',
      episodeNumber: 2,
    },
    { source: 'stalker-api', section: 'series', remoteId: '44', seriesId: '12', episodeId: '44' },
  ]);
});

test.each([
  [{ seasonCount: 0, episodes: { 1: [{ id: 1 }] } }, 0],
  [{ season_count: '3 seasons' }, 3],
  [{ info: { total_seasons: 4 } }, 4],
  [{ episodes: { 1: [], 2: [] } }, 2],
  [{ episodes: { 1: [{ id: 1 }], 2: [{ id: 2 }] }, seasons: [{}, {}, {}, {}, {}] }, 2],
  [{ name: 'nothing said' }, 0],
])('the season count of %j is %i', (value, expected) => {
  expect(resolveSeriesSeasonCount(value)).toBe(expected);
});

test.each([
  [{ episodes: {}, seasons: [] }, true],
  [{ episodes: { 1: [] } }, false],
  [{ info: {} }, false],
])('%j says that there are no episodes: %s', (reply, expected) => {
  expect(hasExplicitEmptySeriesInfo(reply)).toBe(expected);
});

test('the details of a series are kept under its library key', () => {
  expect(resolveSeriesInfoRequestId(SERIES, 'p1')).toBe('p1:series:7');
  expect(resolveSeriesInfoRequestId({ ...SERIES, libraryKey: 'p2:series:7' }, 'p1')).toBe('p2:series:7');
  expect(resolveSeriesInfoRequestId(SERIES)).toBe('7');
});
