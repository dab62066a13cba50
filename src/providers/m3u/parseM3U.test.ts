import { expect, test } from 'vitest';
import { parseExtinfLine } from './parseExtinfLine';
import { parseM3UFromLinesBatched, parseM3UFromString } from './parseM3U';
import { parseSeriesEpisode } from './parseSeriesEpisode';
import type { M3USeriesEpisodeEntry } from './playlistItems';

test.each([
  [
    "#EXTINF:-1 group-title='News',Morning, Edition",
    { name: 'Morning, Edition', keyName: 'Edition', group: 'News' },
  ],
  ['#EXTINF:-1,A, B, C', { name: 'A, B, C', keyName: 'C', group: 'Unknown' }],
  ['#EXTINF:-1 tvg-name="A, B" C', { name: 'B" C', group: 'Unknown', tvgName: '"A' }],
  ['#EXTINF:0 group-title="A, B" tvg-id = x1,Name', { name: 'Name', group: 'A, B', tvgId: 'x1' }],
  ['#EXTINF:-1 TVG-ID="a" tvg-id="b",', { name: 'Unknown', group: 'Unknown', tvgId: 'b' }],
  [
    '#EXTINF:-1 catchup="append" catchup-days="7d",x',
    { name: 'x', group: 'Unknown', tvArchive: 1, catchupId: 'append', catchupDays: 7 },
  ],
  ['#EXTINF:-1 tvg-rec="3" catchup-days="x",x', { name: 'x', group: 'Unknown', tvArchive: 3 }],
  ['#EXTINF:-1 type="" tvg-type="movie",x', { name: 'x', group: 'Unknown' }],
  ['#EXTINF:-1 content-type=" VOD ",x', { name: 'x', group: 'Unknown', mediaType: 'movie' }],
  ['#EXTINF:-1 __proto__="y" tvg-name=,x', { name: 'x', group: 'Unknown' }],
  ['#EXTINF: -1,x', null],
  ['#EXTINF:,x', null],
  ['#EXTINF:-1 no comma', null],
  ['#extinf:-1,x', null],
])('%s', (line, expected) => {
  const info = parseExtinfLine(line);
  expect(info && JSON.parse(JSON.stringify(info))).toEqual(expected);
});

test('a line of a million characters of anything costs milliseconds', () => {
  for (const part of ['a', 'a=', '="', "a='", 'a = ', ' ', '=']) {
    const start = performance.now();
    parseExtinfLine(`#EXTINF:-1 ${part.repeat(1_000_000 / part.length)},x`);
    expect(performance.now() - start).toBeLessThan(1000);
  }
});

test.each([
  ['Show S01E02 Pilot', ['Show', 1, 2, 'Pilot']],
  ['Show 1x02', ['Show', 1, 2, 'Episode 2']],
  ['Show - E05: The.End', ['Show', 1, 5, 'The End']],
  ['Show Season 2 Episode 10', ['Show', 2, 10, 'Episode 10']],
  ['S02 E03', ['S02 E03', 2, 3, 'Episode 3']],
  ['Show_S01E02_Pilot', null],
  ['Show S0001E02', null],
])('%s', (name, expected) => {
  const marker = parseSeriesEpisode(name);
  expect(marker && Object.values(marker)).toEqual(expected);
});

const PLAYLIST = `#EXTM3U
http://tv.example/live/before-any-entry.ts
#EXTINF:-1 tvg-id="one" tvg-name="News One HD" group-title="News",News 1
#EXTVLCOPT:network-caching=1000
http://tv.example/live/a/b/1.ts
#EXTINF:-1 tvg-id="one" tvg-name="News One HD" group-title="News",News 1
http://tv.example/live/a/b/1.ts
#EXTINF:-1 group-title="Old" group-id="g7",Kanal
#EXTGRP: Neu
HTTPS://tv.example/ch/2
#EXTINF:-1,Radio
rtmp://tv.example/3
http://tv.example/4
#EXTINF:-1 group-title="Films",The Ferry
http://tv.example/Movie/5.mp4
#EXTINF:-1 type="vod",Not a series
http://tv.example/series/a/b/6.mp4
#EXTINF:-1 group-title="Drama",Harbour S01E05
http://tv.example/series/a/b/105.mp4
#EXTINF:-1 group-title="Drama",Harbour
http://tv.example/series/a/b/106.mp4
#EXTINF:-1 group-title="Drama",Harbour S02E01 Return
http://tv.example/series/a/b/201.mp4`;

test('films and episodes are known where their addresses hide what they lead to', () => {
  const { channels, movies, series } = parseM3UFromString(`#EXTINF:-1 group-title="News",News One
http://tv.example/play/fAQF-JZK_K/ts
#EXTINF:-1 group-title="Films",The Ferry (1999)
http://tv.example/play/ATeCml-xnu#.mkv
#EXTINF:-1 group-title="Drama",Harbour S01E01
http://tv.example/play/qxP_hS9hSe#.mp4
#EXTINF:-1 group-title="Drama",Harbour S01E02
http://tv.example/play/zzP_hS9hSf#.mp4`);
  expect([channels, movies].map((list) => list.map(({ name }) => name))).toEqual([
    ['News One'],
    ['The Ferry (1999)'],
  ]);
  expect(series.map(({ name, seasons }) => [name, seasons[0]?.episodes.length])).toEqual([['Harbour', 2]]);
});

test('a name with a comma is shown whole, and its ids stay those of the part behind the last comma', () => {
  const listOf = (before: string) =>
    parseM3UFromString(`#EXTINF:-1 tvg-logo="x" group-title="Films",${before}The Ferry
http://tv.example/movie/5.mp4
#EXTINF:-1 group-title="Drama",${before}Death & Robots S01E05
http://tv.example/series/105.mp4
#EXTINF:-1 group-title="Drama",${before}Death & Robots S01E06
http://tv.example/series/106.mp4
#EXTINF:-1,${before}Radio
http://tv.example/1`);
  const [whole, short] = [listOf('Love, '), listOf('')];
  const [series] = whole.series;
  expect([whole.movies[0]!.name, series!.name, whole.channels[0]!.name]).toEqual([
    'Love, The Ferry',
    'Love, Death & Robots',
    'Love, Radio',
  ]);
  const idsOf = ({ channels, movies, series }: typeof whole) =>
    [...channels, ...movies, ...series, ...series[0]!.seasons[0]!.episodes].map(({ id }) => id);
  expect(idsOf(whole)).toEqual(idsOf(short));
  expect(idsOf(whole)).toHaveLength(5);
});

test('channels that a playlist gives the same "tvg-name" bear their own, with the ids that they had', () => {
  const entry = (tvgName: string, name: string, id = name) =>
    `#EXTINF:-1 tvg-name="${tvgName}",${name}\nhttp://tv.example/${encodeURIComponent(id)}\n`;
  const alone = ['Sport 1', 'Sport 2', 'News, late'].map(
    (name) => parseM3UFromString(entry('TV1', name)).channels[0]!,
  );
  const { channels } = parseM3UFromString(
    entry('TV1', 'Sport 1') +
      entry('One HD', 'One') +
      entry('TV1', 'Sport 2') +
      entry('Two HD', 'Two', 'a') +
      entry('Two HD', 'Two', 'b') +
      entry('TV1', 'News, late'),
  );
  const names = channels.map(({ name }) => name);
  expect(names).toEqual(['Sport 1', 'One HD', 'Sport 2', 'Two HD', 'Two HD', 'News, late']);
  expect(alone.map(({ name }) => name)).toEqual(['TV1', 'TV1', 'TV1']);
  const idsOfShared = [0, 2, 5].map((index) => channels[index]!.id);
  expect(idsOfShared).toEqual(alone.map(({ id }) => id));
});

test('a channel whose name has quotation marks bears it whole, with the id that it had', () => {
  const channel = (name: string, tvgName = name) =>
    parseM3UFromString(
      `#EXTINF:-1 tvg-id="" tvg-name="${tvgName}" group-title="News",${name}\nhttp://tv.example/1`,
    ).channels[0]!;
  expect(channel('Kanal "Eins", HD').name).toBe('Kanal "Eins", HD');
  expect(channel('"24" News').name).toBe('"24" News');
  expect(channel('Kanal "Eins"', 'K1').name).toBe('K1');
  expect(channel('Kanal "Eins"').id).toBe(channel('Eins', 'Kanal ').id);
});

test('a playlist becomes channels, movies and series', () => {
  const { channels, movies, series } = parseM3UFromString(PLAYLIST);
  expect(channels.map(({ name, group, categoryId, url }) => [name, group, categoryId, url])).toEqual([
    ['News One HD', 'News', 'News', 'http://tv.example/live/a/b/1.ts'],
    ['Kanal', 'Neu', 'g7', 'HTTPS://tv.example/ch/2'],
  ]);
  expect(movies.map(({ name, streamUrl }) => [name, streamUrl])).toEqual([
    ['The Ferry', 'http://tv.example/Movie/5.mp4'],
    ['Not a series', 'http://tv.example/series/a/b/6.mp4'],
  ]);
  expect(
    series.map(({ name, seasons }) => [
      name,
      seasons.map((season) => [
        season.name,
        season.episodes.map((episode) => [episode.episodeNumber, episode.name]),
      ]),
    ]),
  ).toEqual([
    [
      'Harbour',
      [
        [
          'Season 1',
          [
            [2, 'Harbour'],
            [5, 'Episode 5'],
          ],
        ],
        ['Season 2', [[1, 'Return']]],
      ],
    ],
  ]);
});

test('in batches, episodes go out as they come and every series is told once', async () => {
  const episodes: M3USeriesEpisodeEntry[] = [];
  const log: string[] = [];
  const note = (kind: string) => async (batch: unknown[]) => log.push(`${kind} ${batch.length}`);
  const counts = await parseM3UFromLinesBatched(PLAYLIST.split('\n'), {
    batchSize: 2,
    materializeSeries: false,
    onChannelsBatch: note('channels'),
    onMoviesBatch: note('movies'),
    onSeriesBatch: note('series'),
    onSeriesEpisodesBatch: async (batch) => {
      log.push(`episodes ${batch.length}`);
      episodes.push(...batch);
    },
  });
  expect(counts).toEqual({ channels: 2, movies: 2, series: 1 });
  expect(log).toEqual(['channels 2', 'movies 2', 'episodes 2', 'series 1', 'episodes 1']);
  expect(episodes.map(({ seasonNumber, episode }) => [seasonNumber, episode.episodeNumber])).toEqual([
    [1, 5],
    [1, 6],
    [2, 1],
  ]);
});

test('an import that is no longer wanted stops and lets the reader close its file', async () => {
  let closed = false;
  async function* lines() {
    try {
      yield* PLAYLIST.split('\n');
    } finally {
      closed = true;
    }
  }
  let asked = 0;
  const parsing = parseM3UFromLinesBatched(lines(), { shouldContinue: () => ++asked < 5 });
  await expect(parsing).rejects.toThrow('M3U import cancelled');
  expect(closed).toBe(true);
});
