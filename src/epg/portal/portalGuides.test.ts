import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createHttpClient } from '../../../host/http/createHttpClient';
import { Pace } from '../../../host/http/Pace';
import { PORTAL_KINDS } from '../../../tests/provider/stalker/portalKinds';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { queryChannels } from '../../library/catalogue/providerLibrary';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgProgram } from '../../library/epgTypes';
import { clock } from '../../native/clock';
import { httpClient } from '../../native/httpClient';
import { checkAccount } from '../../providers/checkAccount';
import { loadStalkerLibrary } from '../../providers/stalker/loadStalkerLibrary';
import { createProfileClient } from '../../providers/stalker/profileClient';
import { createStalkerCredentials } from '../../providers/stalker/stalkerCredentials';
import { createXtreamArchiveEpgLoader } from '../archive/createXtreamArchiveEpgLoader';
import { ChannelPrograms } from '../ChannelPrograms';
import { createEpgReads } from '../controller/createEpgReads';
import { loadIptvEpg } from '../load/loadIptvEpg';
import { createPortalEpgLoader } from './createPortalEpgLoader';

const HOUR_MS = 3_600_000;
const servers: ProviderServer[] = [];
afterAll(() => Promise.all(servers.map((server) => server.close())));
// Without the device's pace, a portal refuses some of so many questions.
const { getBytes } = createHttpClient(new Pace());
beforeEach(() => void vi.spyOn(httpClient, 'getBytes').mockImplementation(getBytes));

const times = (programmes: readonly Pick<EpgProgram, 'title' | 'start' | 'end'>[]) =>
  programmes.map(({ title, start, end }) => [title, start, end]);

test.each(PORTAL_KINDS)('the guide of an %s is whole and right where somebody looks', async (portal) => {
  const size = { channels: 60, movies: 1, series: 1 };
  const server = await startProviderServer({ portal, size });
  servers.push(server);
  const { url, macAddress } = server.accounts.stalker;
  const profile: ProviderProfile = {
    ...{ id: `guide of ${portal}`, name: portal, type: 'stalker', url },
    ...createStalkerCredentials(macAddress),
  };
  expect(await checkAccount(profile)).toBeNull();
  await loadStalkerLibrary(profile);
  const guide = await loadIptvEpg({ profile, channels: [] });
  expect(guide).toMatchObject(portal === 'new panel' ? { reason: 'not-modified' } : { status: 'loaded' });
  if (guide.status === 'loaded') await guide.afterApply?.();

  const news: string[] = [];
  const getProfiles = () => [profile];
  const channelPrograms = new ChannelPrograms();
  const portals = createPortalEpgLoader(
    () => true,
    ({ id }) => news.push(id),
    channelPrograms,
  );
  onTestFinished(() => portals.clear());
  const archive = createXtreamArchiveEpgLoader(() => true, channelPrograms);
  const getCurrentProfile = () => profile;
  const reads = createEpgReads({ getProfiles, getCurrentProfile, archive, portals, channelPrograms });
  const channels = (await queryChannels(profile.id, { limit: 12 })).map((channel) => ({
    ...channel,
    providerId: profile.id,
  }));
  const now = Date.now();
  const window = [now, now + 12 * HOUR_MS] as const;
  for (const isFirst of [true, false]) {
    server.requests.length = 0;
    const epg = await reads.loadEpgWindowForChannels(channels, ...window);
    for (const channel of channels) {
      const shown = getEpgProgramsForChannel(epg, channel);
      const expected = [...server.catalogue.programmes(Number(channel.id), ...window)];
      expect(times(shown)).toEqual(expected.map(({ title, startMs, endMs }) => [title, startMs, endMs]));
    }
    // The session of the library serves for the guide, and nothing is asked twice.
    expect(server.requests.length).toBeLessThanOrEqual(isFirst ? 2 * channels.length : 0);
  }
  // The original gives all of it at once.
  expect(news).toHaveLength(portal === 'original portal' ? 0 : 1);
  expect([server.portal.signIns, server.portal.firewall.lockOuts]).toEqual([1, 0]);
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
  // Somebody plays something here.
  await createProfileClient(profile).connect();
  const later = Date.now() + 61_000;
  vi.spyOn(clock, 'now').mockReturnValue(later);
  onTestFinished(() => void vi.restoreAllMocks());
  expect(await ask()).toContain('get_short_epg');
  expect(await ask()).toEqual([]);
});
