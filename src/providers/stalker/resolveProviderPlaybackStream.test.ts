import { afterAll, beforeEach, expect, test } from 'vitest';
import { commandOf, hasFiles, numberOfFile, writeCommand } from '../../../tests/provider/stalker/PortalLists';
import { PORTAL_FACTS } from '../../../tests/provider/stalker/portalKinds';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { queryMovies } from '../../library/catalogue/providerLibrary';
import { getPersistedProviderEpisode } from '../../library/playback/providerPlaybackLocator';
import { resolveSeriesDetails } from '../series/resolveSeriesDetails';
import { loadStalkerLibrary } from './loadStalkerLibrary';
import { recallStalkerPlaybackCommand, rememberStalkerPlaybackCommand } from './playbackCommands';
import { createProfileClient } from './profileClient';
import { resolveProviderPlaybackStream, type StreamToResolve } from './resolveProviderPlaybackStream';

const server = await startProviderServer({ size: { channels: 60, movies: 60, series: 20 } });
const { kind } = server.portal;
const isOriginal = kind === 'original portal';
const profile: ProviderProfile = {
  ...{ id: 'p', name: 'Portal', type: 'stalker', ...server.accounts.stalker },
  ...{ deviceId: 'a', deviceId2: 'b', serialNumber: 'c' },
};
afterAll(() => server.close());
beforeEach(() => {
  server.behave();
  server.requests.length = 0;
});

const actions = () => server.requests.map(({ path }) => /action=(\w+)/.exec(path)?.[1]);

const resolve = <S extends StreamToResolve>(
  stream: S,
  owner = profile,
  signal = new AbortController().signal,
) => resolveProviderPlaybackStream({ stream, profile: owner, signal });
const lastQuery = () => Object.fromEntries(new URL(server.requests.at(-1)!.path, server.origin).searchParams);

/** As the portal lists it. */
function listedChannel(index: number): StreamToResolve {
  const { id } = server.catalogue.channel(index);
  const remoteId = String(id);
  const command = commandOf(kind, id);
  const playbackLocator = { source: 'stalker-api', section: 'live', remoteId, command } as const;
  return { id: remoteId, type: 'live', url: '', playbackLocator };
}

function filmCommand(id: number): string {
  if (!isOriginal) return writeCommand({ type: 'movie', stream_id: id });
  return `/media/${hasFiles(id) ? `file_${numberOfFile(id, 0)}` : id}.mpg`;
}

test('a channel plays by the command of its catalogue, or by one that is looked up once', async () => {
  await loadStalkerLibrary(profile);
  const [movie] = await queryMovies(profile.id, { includeAdult: true });
  const stream = { id: movie!.id, type: 'vod', url: '', playbackLocator: movie!.playbackLocator };
  server.requests.length = 0;
  const played = await resolve(stream, profile);
  expect(server.portal.streamAt(played.url)).toBe(Number(movie!.id));
  expect(played).toEqual({
    ...stream,
    url: played.url,
    direct_source: played.url,
    playbackLocator: {
      ...stream.playbackLocator,
      command: filmCommand(Number(movie!.id)),
    },
  });
  const looksForFile = isOriginal && hasFiles(Number(movie!.id));
  expect(actions()).toEqual(
    looksForFile ? ['create_link', 'get_ordered_list', 'create_link'] : ['create_link'],
  );

  // Another address of the portal is another source.
  const moved = { ...profile, url: server.origin + PORTAL_FACTS[kind].endpoints[0] };
  const last = server.catalogue.channel(58);
  const channel = { id: 'x', providerItemId: String(last.id), type: 'live', url: '' };
  const locator = { source: 'stalker-api', section: 'live', remoteId: String(last.id) } as const;
  const search = { ...channel, categoryId: '*', playbackLocator: locator };
  for (const searches of [2, 0]) {
    server.requests.length = 0;
    await resolve(search, moved);
    expect(lastQuery()).toMatchObject({ cmd: commandOf(kind, last.id), type: 'itv' });
    expect(actions().filter((action) => action === 'get_ordered_list')).toHaveLength(searches);
  }

  // Without a category there is nowhere to look: the portal is asked by the id alone.
  await expect(resolve({ ...channel, type: 'movie', providerItemId: '77' }, moved)).rejects.toThrow();
  expect(lastQuery()).toMatchObject({ type: 'vod', cmd: '77', stream_id: '77', movie_id: '77' });
});

test.skipIf(isOriginal)('an episode plays by the command of its season', async () => {
  const seriesId = String(server.catalogue.series(0).id);
  const episode = {
    source: 'stalker-api',
    section: 'series',
    remoteId: `${seriesId}:1`,
    seriesId,
    episodeId: `stalker-season-${encodeURIComponent(JSON.stringify([seriesId, `${seriesId}:1`, 2]))}`,
    episodeNumber: 2,
  } as const;
  await resolve({ id: 'e', type: 'series', url: '', playbackLocator: episode }, profile);
  const cmd = writeCommand({ type: 'series', series_id: Number(seriesId), season_num: 1 });
  expect(lastQuery()).toMatchObject({ cmd, episode_id: '2', series: '2' });
});

test('a portal signs nobody in anew for a link that it does not give: that would end what others play', async () => {
  const channel = listedChannel(0);
  await resolve(channel);
  for (const answer of [{ body: '{"js":{"cmd":""}}' }, { body: '' }, { status: 500 }]) {
    server.misbehave({ match: 'create_link', ...answer });
    await expect(resolve(channel)).rejects.toThrow();
    server.behave();
  }
  expect(actions()).not.toContain('handshake');
});

test.skipIf(isOriginal)(
  'each season has its own episodes where a portal gives all of them the id of the series',
  async () => {
    const series = server.catalogue.series(0);
    const seriesId = String(series.id);
    server.misbehave({
      match: `get_ordered_list&JsHttpRequest=1-xml&movie_id=${seriesId}`,
      change: ({ js }) => {
        for (const season of js.data) season.id = seriesId;
        js.data.reverse();
      },
    });
    const details = await resolveSeriesDetails({
      provider: profile,
      series: { id: seriesId, name: series.name },
      sourceItemId: seriesId,
      fetchRemote: () => createProfileClient(profile).getSeriesDetails(seriesId),
    });
    expect(details?.seasons.map(({ episodes }) => episodes.length)).toEqual(series.seasons);
    for (const { seasonNumber, episodes } of details!.seasons) {
      const { id, playbackLocator } = getPersistedProviderEpisode(episodes[1]!);
      await resolve({ id, type: 'series', url: '', playbackLocator }, profile);
      const cmd = writeCommand({ type: 'series', series_id: series.id, season_num: seasonNumber });
      expect(lastQuery()).toMatchObject({ type: 'vod', cmd, series: '2' });
    }
  },
);

test('people zap and look at series while the catalogue loads, though a portal keeps one session for a device', async () => {
  const loading = loadStalkerLibrary(profile, { forceUpdate: true });
  const details = Promise.all(
    [0, 1, 2].map((index) =>
      createProfileClient(profile).getSeriesDetails(String(server.catalogue.series(index).id)),
    ),
  );
  for (let index = 0; index < 10; index += 1) {
    const leaving = new AbortController();
    const left = resolve({ id: 'left', type: 'live', url: '' }, profile, leaving.signal).catch(String);
    await Promise.resolve();
    leaving.abort();
    const channel = listedChannel(index);
    expect(server.portal.streamAt((await resolve(channel)).url)).toBe(Number(channel.id));
    expect(await left).toContain('cancelled');
  }
  expect(await details).toHaveLength(3);
  expect((await loading)?.sectionErrors).toEqual({});
});

test('what cannot be resolved fails before any request, other providers need none', async () => {
  const stream = { id: ' ', type: 'live', url: 'http://tv.example/1.ts' };
  expect(await resolve(stream, { id: 'm', name: 'M', type: 'm3u' })).toBe(stream);
  await expect(resolve(stream)).rejects.toThrow('stalker media id missing');
  await expect(resolve(stream, { ...profile, deviceId: '' })).rejects.toThrow('stalker credentials required');
  await expect(resolve({ ...stream, id: '1' }, profile, AbortSignal.abort())).rejects.toMatchObject({
    code: 'cancelled',
  });
  expect(server.requests).toEqual([]);
});

test('the earliest of 256 commands makes room for a new one', () => {
  const locator = (id: number) => ({ source: 'stalker-api', section: 'live', remoteId: `c${id}` }) as const;
  const remember = (id: number, command: string) =>
    rememberStalkerPlaybackCommand(profile, { ...locator(id), command });
  for (let id = 0; id < 256; id += 1) remember(id, 'old');
  remember(0, 'new');
  expect(recallStalkerPlaybackCommand(profile, locator(0))).toBe('new');
  remember(256, 'old');
  const known = [0, 1, 256].map((id) => recallStalkerPlaybackCommand(profile, locator(id)));
  expect(known).toEqual([undefined, 'old', 'old']);
});
