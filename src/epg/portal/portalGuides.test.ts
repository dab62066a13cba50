import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { PORTAL_KINDS } from '../../../tests/provider/stalker/portalKinds';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { createPublishedValue } from '../../core/publishedValue';
import { queryChannels } from '../../library/catalogue/providerLibrary';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { checkAccount } from '../../providers/checkAccount';
import { loadStalkerLibrary } from '../../providers/stalker/loadStalkerLibrary';
import { createProfileClient } from '../../providers/stalker/profileClient';
import { createStalkerCredentials } from '../../providers/stalker/stalkerCredentials';
import { createXtreamArchiveEpgLoader } from '../archive/createXtreamArchiveEpgLoader';
import { EpgWindowRetryError } from '../archive/EpgWindowRetryError';
import { isGuideAwaited } from '../channels/awaitedGuides';
import type { Onlooker } from '../channels/ChannelGuideLoader';
import { ChannelPrograms } from '../channels/ChannelPrograms';
import { createEpgReads } from '../controller/createEpgReads';
import { EpgController } from '../controller/EpgController';
import { loadIptvEpg } from '../load/loadIptvEpg';
import { createPortalEpgLoader } from './createPortalEpgLoader';

const HOUR_MS = 3_600_000;
const servers: ProviderServer[] = [];
afterAll(() => Promise.all(servers.map((server) => server.close())));

const times = (programmes: readonly Pick<EpgProgram, 'title' | 'start' | 'end'>[]) =>
  programmes.map(({ title, start, end }) => [title, start, end]);

/** Brings the library and the guide of a portal in. Gives what the screens read of them. */
async function addPortal(server: ProviderServer, id: string, onNews = (_id: string) => {}) {
  const { url, macAddress } = server.accounts.stalker;
  const profile: ProviderProfile = {
    ...{ id, name: id, type: 'stalker', url },
    ...createStalkerCredentials(macAddress),
  };
  expect(await checkAccount(profile)).toBeNull();
  await loadStalkerLibrary(profile);
  const guide = await loadIptvEpg({ profile, channels: [] });
  if (guide.status === 'loaded') await guide.afterApply?.();

  const channelPrograms = new ChannelPrograms();
  const portals = createPortalEpgLoader(
    () => true,
    () => onNews(id),
    channelPrograms,
  );
  onTestFinished(() => portals.clear());
  const archive = createXtreamArchiveEpgLoader(() => true, channelPrograms);
  const [getProfiles, getCurrentProfile] = [() => [profile], () => profile];
  const reads = createEpgReads({ getProfiles, getCurrentProfile, archive, portals, channelPrograms });
  const channels = await queryChannels(id, { limit: 100 });
  /** What there is within a second or two. */
  const look = (
    shown: readonly LibraryChannel[],
    [from, to]: readonly [number, number],
    onlooker?: Onlooker,
  ) =>
    reads
      .loadEpgWindowForChannels(shown, from, to, onlooker)
      .then((epg) => ({ epg, isWhole: true }))
      .catch((error) => {
        expect(error).toBeInstanceOf(EpgWindowRetryError);
        return { epg: error.records as EpgRecord, isWhole: false };
      });
  return { profile, guide, look, channels: channels.map((channel) => ({ ...channel, providerId: id })) };
}

test.each(PORTAL_KINDS)('the guide of an %s is whole and right where somebody looks', async (portal) => {
  const size = { channels: 60, movies: 1, series: 1 };
  const server = await startProviderServer({ portal, size });
  servers.push(server);
  const news: string[] = [];
  const { guide, look, channels } = await addPortal(server, `guide of ${portal}`, (id) => news.push(id));
  expect(guide).toMatchObject(portal === 'new panel' ? { reason: 'not-modified' } : { status: 'loaded' });
  const now = Date.now();
  const window = [now, now + 12 * HOUR_MS] as const;
  const shown = channels.slice(0, 12);
  for (const isFirst of [true, false]) {
    server.requests.length = 0;
    let { epg, isWhole } = await look(shown, window);
    while (!isWhole) ({ epg, isWhole } = await look(shown, window));
    for (const channel of shown) {
      const programmes = getEpgProgramsForChannel(epg, channel);
      const expected = [...server.catalogue.programmes(Number(channel.id), ...window)];
      expect(times(programmes)).toEqual(expected.map(({ title, startMs, endMs }) => [title, startMs, endMs]));
    }
    // The session of the library serves for the guide, and nothing is asked twice.
    expect(server.requests.length).toBeLessThanOrEqual(isFirst ? 2 * shown.length : 0);
  }
  // The original gives all of it at once.
  expect(news.length > 0).toBe(portal !== 'original portal');
  expect([server.portal.signIns, server.portal.firewall.lockOuts]).toEqual([1, 0]);
});

test.each(['old panel', 'new panel'] as const)(
  'whoever goes through the guide of an %s sees at once what there is where he stops',
  async (portal) => {
    const server = await startProviderServer({ portal, size: { channels: 100, movies: 1, series: 1 } });
    onTestFinished(() => server.close());
    const { look, channels } = await addPortal(server, `long guide of ${portal}`);
    let answers = Number.POSITIVE_INFINITY;
    const until = () => new Promise<void>((resolve) => answers-- > 0 && resolve());
    server.misbehave({ match: 'ch_id=', delayMs: 50, until });
    const now = Date.now();
    const window = [now, now + 3 * HOUR_MS] as const;
    for (let first = 0; first < 80; first += 10) {
      const left = new AbortController();
      void look(channels.slice(first, first + 20), window, { signal: left.signal });
      await wait(20);
      left.abort();
    }
    // One for a channel that was passed may be on its way. The others keep nobody from seeing these.
    answers = 11;
    const shown = channels.slice(80);
    await vi.waitFor(async () => {
      const { epg } = await look(shown, window);
      const known = shown.filter((channel) => getEpgProgramsForChannel(epg, channel).length > 0);
      expect(known.length).toBeGreaterThan(9);
    });
  },
);

test('a slow portal is asked for the rows in view first, then for those around them, wherever people are by then', async () => {
  const size = { channels: 12, movies: 1, series: 1 };
  const server = await startProviderServer({ portal: 'new panel', size });
  onTestFinished(() => server.close());
  const { look, channels } = await addPortal(server, 'slow portal');
  server.requests.length = 0;
  let [first, last] = [4, 6];
  server.misbehave({
    match: 'ch_id=',
    async until() {
      if (server.requests.length === 4) [first, last] = [9, 11];
    },
  });
  const rowsAway = (channel: LibraryChannel) => {
    const row = channels.indexOf(channel as (typeof channels)[number]);
    return Math.max(0, first - row, row - last);
  };
  const now = Date.now();
  while (!(await look(channels, [now, now + HOUR_MS], { rowsAway })).isWhole);
  const ids = channels.map(({ id }) => id);
  const asked = server.requests.map(({ path }) => ids.indexOf(/ch_id=(\d+)/.exec(path)?.[1] ?? ''));
  expect(asked).toEqual([4, 5, 6, 3, 9, 10, 11, 8, 7, 2, 1, 0]);
});

test('of the channels in view, only those wait for their guide whose portal has not answered yet', async () => {
  const size = { channels: 3, movies: 1, series: 1 };
  const server = await startProviderServer({ portal: 'new panel', size });
  onTestFinished(() => server.close());
  const { look, channels } = await addPortal(server, 'portal that is waited for');
  let answer = () => {};
  const until = () => new Promise<void>((resolve) => (answer = resolve));
  server.misbehave(
    { match: `ch_id=${channels[0]!.providerItemId ?? channels[0]!.id}`, body: '{"js":[]}' },
    { match: 'ch_id=', until, times: 1 },
  );
  const waits = () => channels.map(({ id }) => isGuideAwaited(id));
  const now = Date.now();
  const looking = look(channels, [now, now + HOUR_MS]);
  await vi.waitFor(() => expect(waits()).toEqual([false, true, true]));
  answer();
  await looking;
  await vi.waitFor(() => expect(waits()).toEqual([false, false, false]));
});

test('what is on now at an old panel comes before all that follows, and outlasts a failure and the next guide', async () => {
  const size = { channels: 9, movies: 1, series: 1 };
  const server = await startProviderServer({ portal: 'old panel', size });
  onTestFinished(() => server.close());
  const { profile, look, channels } = await addPortal(server, 'what is on now');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  server.requests.length = 0;
  server.misbehave({ match: 'get_all_program_for_ch', status: 500 });
  const now = Date.now();
  const shown = channels.slice(0, 3);
  const onNow = async () => {
    const { epg } = await look(shown, [now, now + 1]);
    return shown.map((channel) => getEpgProgramsForChannel(epg, channel)[0]?.title);
  };
  const expected = shown.map(
    ({ id }) => [...server.catalogue.programmes(Number(id), now, now + 1)][0]?.title,
  );
  await look(shown, [now, now + 12 * HOUR_MS]);
  expect(await onNow()).toEqual(expected);
  const actions = server.requests.map(({ path }) => /action=(\w+)/.exec(path)?.[1]);
  expect(actions).toEqual([...Array(3).fill('get_short_epg'), ...Array(3).fill('get_all_program_for_ch')]);

  // The whole guide of this panel leaves out what is on now.
  const guide = await loadIptvEpg({ profile, channels: [], forceUpdate: true });
  if (guide.status === 'loaded') await guide.afterApply?.();
  server.requests.length = 0;
  expect(await onNow()).toEqual(expected);
  expect(server.requests).toEqual([]);
});

test('a channel that the new documents leave out is asked for again: with them, the guide has lost what the portal told', async () => {
  const server = await startProviderServer({
    portal: 'new panel',
    size: { channels: 2, movies: 1, series: 1 },
  });
  onTestFinished(() => server.close());
  const { profile, channels } = await addPortal(server, 'portal with documents');
  const guide = createPublishedValue<ReadonlyMap<string, EpgRecord>>(new Map());
  const controller = new EpgController({
    loadIptvEpg,
    getProfiles: () => [profile],
    getCurrentProfile: () => profile,
    getEpg: () => guide.get().get(profile.id) ?? {},
    setEpg() {},
    getProfileEpgs: guide.get,
    setProfileEpgs: guide.set,
    tellGuideHasGrown() {},
    getGlobalAdditionalEpgUrls: () => [`${server.origin}/other.xml`],
    isLibraryLoading: () => false,
    setLibraryLoadStatus() {},
    tellDiskFull() {},
  });
  onTestFinished(() => controller.stop());
  const now = Date.now();
  const look = async () => {
    // It fails as long as an answer is on its way.
    const epg = await vi.waitFor(() => controller.loadEpgWindowForChannels(channels, now, now + HOUR_MS));
    return channels.map((channel) => getEpgProgramsForChannel(epg, channel).length > 0);
  };
  expect(await look()).toEqual([true, true]);
  const time = (ms: number) => new Date(ms).toISOString().replace(/\D/g, '').slice(0, 14);
  const body = `<tv><programme start="${time(now)}" stop="${time(now + HOUR_MS)}" channel="other"><title>Other</title></programme></tv>`;
  server.misbehave({ match: 'other.xml', body });
  await controller.loadEPG(true);
  expect(guide.get().size).toBe(1);
  expect(await look()).toEqual([true, true]);
});

test.each(PORTAL_KINDS)(
  'what guide documents told of the channels of an %s goes with them',
  async (portal) => {
    const size = { channels: 2, movies: 1, series: 1 };
    const server = await startProviderServer({ portal, size });
    onTestFinished(() => server.close());
    const { profile, look, channels } = await addPortal(server, `${portal} without documents`);
    const time = (ms: number) => new Date(ms).toISOString().replace(/\D/g, '').slice(0, 14);
    const [from, to] = [Date.now() + 22 * HOUR_MS, Date.now() + 23 * HOUR_MS];
    const body = `<tv><programme start="${time(from)}" stop="${time(to)}" channel="${channels[0]!.tvgId}"><title>Of another channel</title></programme></tv>`;
    server.misbehave({ match: 'wrong.xml', body });
    const titles = async (additionalEpgUrls: string[]) => {
      const guide = await loadIptvEpg({ profile, channels: [], forceUpdate: true, additionalEpgUrls });
      if (guide.status === 'loaded') await guide.afterApply?.();
      const { epg } = await look(channels, [from, to]);
      return getEpgProgramsForChannel(epg, channels[0]!).map(({ title }) => title);
    };
    expect(await titles([`${server.origin}/wrong.xml`])).toContain('Of another channel');
    expect(await titles([])).not.toContain('Of another channel');
  },
);

test('a portal whose whole guide is too long tells of one channel at a time, and is not asked for it again at once', async () => {
  const server = servers[PORTAL_KINDS.indexOf('old panel')]!;
  server.misbehave({ match: 'get_epg_info', padTo: 26_000_000 });
  const { guide, look, channels } = await addPortal(server, 'long guide');
  server.behave();
  expect(guide).toMatchObject({ reason: 'not-modified', successfulCheck: true });
  const now = Date.now();
  const { epg } = await look(channels.slice(0, 1), [now, now + HOUR_MS]);
  expect(getEpgProgramsForChannel(epg, channels[0]!).length).toBeGreaterThan(0);
});

test('nobody signs in for a guide where another television has the portal by now', async () => {
  const server = servers[PORTAL_KINDS.indexOf('new panel')]!;
  const { url, macAddress } = server.accounts.stalker;
  const profile: ProviderProfile = {
    ...{ id: 'guide of new panel', name: 'Portal', type: 'stalker', url },
    ...createStalkerCredentials(macAddress),
  };
  const portals = createPortalEpgLoader(
    () => true,
    () => {},
    new ChannelPrograms(),
  );
  const [channel] = await queryChannels(profile.id, { limit: 1 });
  const window = { fromMs: Date.now(), toMs: Date.now() + HOUR_MS };
  const ask = async () => {
    server.requests.length = 0;
    await portals.load(profile, [channel!], window, {});
    return server.requests.map(({ path }) => /action=(\w+)/.exec(path)?.[1]);
  };
  server.portal.signInElsewhere();
  expect(await ask()).toEqual(['get_short_epg', 'get_profile']);
  expect(await ask()).toEqual([]);
  // Whoever stays with these rows need not move to see them later.
  expect(portals.nextAskAt(profile, [channel!], window, {})).toBeLessThan(Date.now() + 61_000);
  // Somebody plays something here.
  await createProfileClient(profile).connect();
  const later = Date.now() + 61_000;
  vi.spyOn(clock, 'now').mockReturnValue(later);
  onTestFinished(() => void vi.restoreAllMocks());
  expect(await ask()).toContain('get_short_epg');
  expect(await ask()).toEqual([]);
});

test('a channel whose question has failed is asked for once more while people stay, one that was refused is not', async () => {
  const size = { channels: 2, movies: 1, series: 1 };
  const server = await startProviderServer({ portal: 'new panel', size });
  onTestFinished(() => server.close());
  const { profile, channels } = await addPortal(server, 'failing portal');
  const portals = createPortalEpgLoader(
    () => true,
    () => {},
    new ChannelPrograms(),
  );
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  let now = Date.now();
  vi.spyOn(clock, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  /** In how many minutes people who stay with the channel have it asked for again, each time after that. */
  const stay = async (times: number) => {
    const pauses: number[] = [];
    for (let time = 0; time < times; time += 1) {
      const window = { fromMs: now, toMs: now + HOUR_MS };
      await portals.load(profile, [channels[0]!], window, {});
      const againAt = portals.nextAskAt(profile, [channels[0]!], window, {});
      pauses.push((againAt - now) / 60_000);
      if (Number.isFinite(againAt)) now = againAt + 5;
    }
    return pauses;
  };
  const never = Number.POSITIVE_INFINITY;
  server.misbehave({ match: 'ch_id=', status: 500 });
  expect(await stay(2)).toEqual([1, never]);
  now += HOUR_MS;
  expect(await stay(2), 'whoever comes later').toEqual([1, never]);
  now += HOUR_MS;
  server.behave();
  server.misbehave({ match: 'ch_id=', body: '' });
  expect(await stay(1)).toEqual([never]);
  now += HOUR_MS;
  server.behave();
  server.portal.signInElsewhere();
  expect(await stay(5), 'another television has the portal').toEqual([1, 2, 4, 5, 5]);
});
