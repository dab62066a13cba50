import { afterAll, expect, onTestFinished, test } from 'vitest';
import { PORTAL_KINDS, type PortalKind } from '../../../tests/provider/stalker/portalKinds';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { queryChannels, queryMovies, querySeries } from '../../library/catalogue/providerLibrary';
import { getPersistedProviderEpisode } from '../../library/playback/providerPlaybackLocator';
import { checkAccount } from '../checkAccount';
import { resolveSeriesDetails } from '../series/resolveSeriesDetails';
import { loadStalkerLibrary } from './loadStalkerLibrary';
import { createProfileClient } from './profileClient';
import { resolveProviderPlaybackStream, type StreamToResolve } from './resolveProviderPlaybackStream';
import type { StalkerProviderError } from './StalkerProviderError';
import { createStalkerCredentials } from './stalkerCredentials';

const size = { channels: 60, movies: 60, series: 8 };
const servers = new Map<PortalKind, ProviderServer>();
for (const portal of PORTAL_KINDS) servers.set(portal, await startProviderServer({ portal, size }));
afterAll(() => Promise.all([...servers.values()].map((server) => server.close())));

const everything = { limit: 100, includeAdult: true };

/** A television that has just got the portal, under its own id. */
function television(kind: PortalKind) {
  const server = servers.get(kind)!;
  const { url, macAddress } = server.accounts.stalker;
  const profile: ProviderProfile = {
    ...{ id: kind, name: kind, type: 'stalker', url },
    ...createStalkerCredentials(macAddress),
  };
  const play = async (stream: Partial<StreamToResolve>) => {
    const whole = { id: '', type: 'vod', url: '', ...stream };
    const { signal } = new AbortController();
    const { url: address } = await resolveProviderPlaybackStream({ stream: whole, profile, signal });
    return server.portal.streamAt(address);
  };
  const asked = () => server.requests.filter(({ path }) => path.includes('.php')).length;
  return { server, portal: server.portal, profile, play, asked };
}

test.each(PORTAL_KINDS)('the whole library of an %s comes, and all of it plays', async (kind) => {
  const { server, portal, profile, play, asked } = television(kind);
  expect(await checkAccount(profile)).toBeNull();
  // A busy server has nothing to say now and then.
  server.misbehave({ match: 'get_ordered_list', body: '', times: 1 });
  const loaded = await loadStalkerLibrary(profile);
  expect([loaded?.counts, loaded?.sectionErrors]).toEqual([size, {}]);
  const sentForLibrary = asked();
  expect(await loadStalkerLibrary(profile)).toMatchObject({ loadedFromCache: true });
  expect(asked()).toBe(sentForLibrary);

  const channels = await queryChannels(profile.id, everything);
  const numbers = channels
    .filter(({ categoryId }) => categoryId === channels[0]!.categoryId)
    .map(({ id }) => server.catalogue.channel(Number(id) - 1001).number);
  expect(numbers).toEqual(numbers.toSorted((a, b) => a - b));
  for (const { id, playbackLocator, logo } of channels) {
    expect((await fetch(logo!)).status).toBe(200);
    expect(await play({ id, type: 'live', playbackLocator })).toBe(Number(id));
  }
  const movies = await queryMovies(profile.id, everything);
  for (const { id, playbackLocator, cover, description } of movies) {
    expect(cover ?? 'none').toMatch(/^(none|http.*\/poster\/\d+\.svg)$/);
    expect(description).not.toBe('N/A');
    expect(await play({ id, playbackLocator })).toBe(Number(id));
  }
  const allSeries = await querySeries(profile.id, everything);
  const categories = allSeries.map(({ categoryId }) => Number(categoryId));
  expect(categories).toEqual(categories.toSorted((a, b) => a - b));
  const [series] = allSeries;
  const details = await resolveSeriesDetails({
    provider: profile,
    series: series!,
    sourceItemId: series!.id,
    fetchRemote: () => createProfileClient(profile).getSeriesDetails(series!.id),
  });
  const source = server.catalogue.series(Number(series!.id) - 900_001);
  expect(details?.seasons.map(({ episodes }) => episodes.length)).toEqual(source.seasons);
  for (const { seasonNumber, episodes } of details!.seasons) {
    const { id, playbackLocator } = getPersistedProviderEpisode(episodes[1]!);
    const expected = Number(series!.id) * 1000 + (seasonNumber - 1) * 100 + 2;
    expect(await play({ id, type: 'series', playbackLocator })).toBe(expected);
  }
  expect([portal.signIns, portal.firewall.isClosed]).toEqual([1, false]);
});

test.each(PORTAL_KINDS)('a second television of a home with an %s signs in, and both go on', async (kind) => {
  const { server, portal, profile, play } = television(kind);
  await loadStalkerLibrary(profile);
  const [channel] = await queryChannels(profile.id, everything);
  const stream = { id: channel!.id, type: 'live', playbackLocator: channel!.playbackLocator };
  const before = portal.signIns;
  for (let turn = 0; turn < 3; turn += 1) {
    portal.signInElsewhere();
    expect(await play(stream)).toBe(Number(channel!.id));
    expect(await play(stream)).toBe(Number(channel!.id));
  }
  // Each of the two once a turn.
  expect(portal.signIns - before).toBeLessThanOrEqual(6);

  // In the middle of a refresh.
  let pages = 0;
  server.misbehave({
    match: 'get_ordered_list',
    until: async () => {
      pages += 1;
      if (pages === 5) portal.signInElsewhere();
    },
  });
  const refreshed = await loadStalkerLibrary(profile, { forceUpdate: true });
  server.behave();
  expect([refreshed?.counts, refreshed?.sectionErrors]).toEqual([size, {}]);
  expect(portal.firewall.lockOuts).toBe(0);
});

test.each(PORTAL_KINDS)('two televisions sign in to an %s at the same moment', async (kind) => {
  const { server, portal, profile } = television(kind);
  server.misbehave({ match: 'get_profile', times: 1, until: async () => portal.signInElsewhere() });
  await createProfileClient(profile).authenticate();
  server.behave();
  const page = await createProfileClient(profile).getOrderedList('vod', '*', 1);
  expect(page.items.length).toBeGreaterThan(0);
});

test.each(PORTAL_KINDS)('a link that has ended is replaced without a sign-in at an %s', async (kind) => {
  const { server, portal, profile } = television(kind);
  await loadStalkerLibrary(profile);
  const [channel] = await queryChannels(profile.id, everything);
  const { id, playbackLocator } = channel!;
  const renew = (isRenewal: boolean) =>
    resolveProviderPlaybackStream({
      stream: { id, type: 'live', url: '', playbackLocator },
      profile,
      signal: new AbortController().signal,
      isRenewal,
    });
  const { url } = await renew(false);
  expect((await renew(true)).url).not.toBe(url);
  portal.signInElsewhere();
  server.requests.length = 0;
  const taken = await renew(true).catch((error: StalkerProviderError) => error.code);
  // The original gives the session back.
  expect(taken).toEqual(kind === 'original portal' ? expect.objectContaining({ id }) : 'busy');
  expect(server.requests.some(({ path }) => path.includes('handshake'))).toBe(false);
  expect(portal.streamAt((await renew(false)).url)).toBe(Number(id));
});

test('channels that a panel lists with their addresses play on after another television has signed in', async () => {
  const { portal, profile, play } = television('old panel');
  await loadStalkerLibrary(profile);
  // Nobody remembers a command of this address.
  profile.url += '#';
  portal.listsAddresses = true;
  onTestFinished(() => {
    portal.listsAddresses = false;
  });
  const [channel] = await queryChannels(profile.id, everything);
  const { id, playbackLocator } = channel!;
  for (let evening = 0; evening < 2; evening += 1) {
    portal.signInElsewhere();
    expect(await play({ id, type: 'live', playbackLocator })).toBe(Number(id));
  }
});

test('a film of several categories is found again after a restart', async () => {
  const { server, profile } = television('new panel');
  await loadStalkerLibrary(profile);
  const films = await queryMovies(profile.id, everything);
  // Nobody remembers a command of this address.
  const restarted = { ...profile, url: `${profile.url}?` };
  for (const { id, playbackLocator } of films.slice(0, 10)) {
    server.requests.length = 0;
    const { url } = await resolveProviderPlaybackStream({
      stream: { id, type: 'vod', url: '', playbackLocator },
      profile: restarted,
      signal: new AbortController().signal,
    });
    expect(server.portal.streamAt(url)).toBe(Number(id));
    expect(server.requests.length).toBeLessThan(6);
  }
});
