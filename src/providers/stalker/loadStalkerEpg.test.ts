import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import type { LibraryChannel } from '../../library/libraryTypes';
import { loadStalkerEpg } from './loadStalkerEpg';

const HOUR = 3_600_000;
const start = Math.floor(Date.now() / HOUR) * HOUR;

let server: ProviderServer;
let profile: ProviderProfile;
beforeAll(async () => {
  server = await startProviderServer();
});
afterAll(() => server.close());
let devices = 0;
beforeEach(() => {
  server.behave();
  server.requests.length = 0;
  server.portal.forgetDevice();
  server.portal.offersGuideOfChannels = true;
  // What the portal offers is asked for once for each device.
  const identity = { deviceId: String(++devices), deviceId2: 'b', serialNumber: 'c' };
  profile = { id: 'p', name: 'Portal', type: 'stalker', ...server.accounts.stalker, ...identity };
});

const channel = (id: string | number, more: Partial<LibraryChannel> = {}): LibraryChannel => ({
  id: String(id),
  name: `Channel ${id}`,
  url: '',
  ...more,
});
const load = async (
  channels: LibraryChannel[],
  more: { endMs?: number; shouldContinue?: () => boolean } = {},
) => {
  const span = { startMs: start, endMs: start + 4 * HOUR };
  const epg = await loadStalkerEpg({ profile, channels, ...span, shouldContinue: () => true, ...more });
  if (!epg) throw new Error('no guide as a whole');
  return epg;
};
const guideRequests = () => server.requests.filter(({ path }) => path.includes('get_epg_info'));
/** Under which its programmes are found. Today's panel has no guide as a whole. */
const keysOf = (loading: Promise<object>) => loading.then(Object.keys, ({ message }) => message);
const expectedKeys = () => (server.portal.kind === 'new panel' ? 'no guide as a whole' : ['1003']);
const js = (value: unknown) => JSON.stringify({ js: value });

test('a portal is asked for a hundred channels at a time', async () => {
  const all = Array.from({ length: 240 }, (_, index) => channel(1001 + index));
  const epg = await load(all);
  expect(guideRequests()).toHaveLength(3);
  expect(Object.keys(epg)).toHaveLength(240);
  const expected = [...server.catalogue.programmes(1240, start, start + 4 * HOUR)];
  expect(epg['1240']!.map(({ title, start, end }) => [title, start, end])).toEqual(
    expected.map(({ title, startMs, endMs }) => [title, startMs, endMs]),
  );
});

test('a portal without that offer gives its whole guide at once', async () => {
  server.portal.offersGuideOfChannels = false;
  expect(await keysOf(load([channel('1003'), channel('not-a-number')]))).toEqual(expectedKeys());
  expect(guideRequests()).toHaveLength(1);
  expect(guideRequests()[0]!.path).not.toContain('channel_ids');
});

test.each([
  ['a whole guide of 5 MiB', false, 5, undefined],
  ['a whole guide of 25 MiB', false, 25, 'provider response too large'],
  ['a guide of 5 MiB for the channels that were asked for', true, 5, 'provider response too large'],
])('%s', async (_, isOfChannels, size, failure) => {
  server.portal.offersGuideOfChannels = isOfChannels;
  server.misbehave({ match: 'get_epg_info', padTo: size * 1024 * 1024 });
  const loading = load([channel(1003)]);
  if (failure) await expect(loading).rejects.toThrow(failure);
  else expect(await keysOf(loading)).toEqual(expectedKeys());
});

test('programmes are cleaned and filed under each key of their channel', async () => {
  const seconds = start / 1000;
  const programme = { start_timestamp: seconds, stop_timestamp: `${seconds + 600}`, name: 'CafÃ©' };
  const list = [
    { ...programme, id: 8, start_timestamp: seconds + 300, descr: 'Later' },
    programme,
    { ...programme, id: 9 },
    { ...programme, stop_timestamp: seconds },
    { ...programme, start_timestamp: seconds + 14_400, stop_timestamp: seconds + 15_000 },
    null,
  ];
  server.misbehave({ match: 'get_epg_info', body: js({ data: { 7: list } }) });
  const locator = { source: 'stalker-api', section: 'live', remoteId: '7' } as const;
  const epg = await load([channel('x', { tvgId: '__proto__', playbackLocator: locator })]);
  expect(Object.keys(epg)).toEqual(['__proto__', 'x']);
  const common = { channelId: '7', title: 'Café', end: start + 600_000 };
  expect(epg.x).toEqual([
    { ...common, id: `7_${start}`, description: '', start },
    { ...common, id: '8', description: 'Later', start: start + 300_000 },
  ]);
});

test.each([
  [{ data: { 1: [] }, truncated: 1 }, 'provider EPG response was truncated'],
  [{ data: { 2: [] } }, 'invalid EPG channel response'],
  [{ data: { 1: {} } }, 'invalid EPG channel response'],
  [{ error: 'busy' }, 'invalid EPG response'],
  ['', 'invalid EPG response'],
])('the guide %j is refused whole', async (payload, message) => {
  server.misbehave({ match: 'get_epg_info', body: js(payload) });
  await expect(load([channel(1)])).rejects.toThrow(message);
});

test.each([
  [{ max_window_hours: 48 }, 'invalid scoped EPG capability or channel'],
  [{ max_channels: 9, max_window_hours: 3 }, 'invalid scoped EPG capability or channel'],
  [{ max_channels: 0, max_window_hours: 48 }, 'invalid EPG batch size'],
  [{ max_channels: 1, max_window_hours: 48 }, 'provider EPG request budget exceeded'],
])('the offer %j is not enough', async (offer, message) => {
  server.misbehave({ match: 'get_profile', body: js({ id: 5, epg_bulk: { version: 1, ...offer } }) });
  const channels = Array.from({ length: 81 }, (_, index) => channel(index + 1));
  await expect(load(channels)).rejects.toThrow(message);
  expect(guideRequests()).toHaveLength(0);
});

test('what cannot be asked for is refused before any request', async () => {
  expect(await load([])).toEqual({});
  await expect(load([channel(1)], { endMs: start + 48 * HOUR + 1 })).rejects.toThrow(
    'provider EPG window exceeds limit',
  );
  await expect(load([channel(1)], { shouldContinue: () => false })).rejects.toMatchObject({
    code: 'cancelled',
  });
  expect(server.requests).toHaveLength(0);
});

test('a load stops at whichever step it is no longer wanted', async () => {
  const names: string[] = [];
  for (let steps = 0; steps < 20; steps += 1) {
    let left = steps;
    const stopping = load([channel(1001)], { shouldContinue: () => left-- > 0 });
    const failure = await stopping.then(() => null).catch((error: Error) => error);
    if (!failure) break;
    names.push(failure.name);
  }
  // The guide pipeline knows a cancelled conversion by this name.
  expect(names.pop()).toBe('XmltvImportCancelledError');
  expect(new Set(names)).toEqual(new Set(['StalkerProviderError']));
});
