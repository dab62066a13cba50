import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Misbehaviour } from '../../../tests/provider/misbehaviour';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { clock } from '../../native/clock';
import { createProfileClient } from '../../providers/stalker/profileClient';
import { createStalkerCredentials } from '../../providers/stalker/stalkerCredentials';
import {
  createProviderEditDraft,
  isProviderEditDraftChanged,
  type ProviderEditDraft,
  readProviderEdit,
} from './providerEdit';

// The original portal would take in whoever comes.
const server = await startProviderServer({ panel: 'old', portal: 'old panel' });
afterAll(() => server.close());
afterEach(() => {
  server.behave();
  vi.restoreAllMocks();
});

const LIST: ProviderProfile = {
  id: 'm',
  name: 'List',
  type: 'm3u',
  url: 'http://tv.example/list',
  icon: 'tv',
};
const ACCOUNT: ProviderProfile = {
  id: 'x',
  name: 'Account',
  type: 'xtream',
  url: 'http://tv.example',
  username: 'anna',
  password: 'blue',
  additionalEpgUrls: ['http://more.example'],
};
const PORTAL: ProviderProfile = {
  id: 's',
  name: 'Portal',
  type: 'stalker',
  url: server.accounts.stalker.url,
  ...createStalkerCredentials(server.accounts.stalker.macAddress),
};

const LIVING: ProviderProfile = { id: 'l', name: 'Living', type: 'xtream', ...server.accounts.xtream };

async function edit(profile: ProviderProfile, changes: Partial<ProviderEditDraft>) {
  const result = await readProviderEdit(profile, { ...createProviderEditDraft(profile), ...changes });
  return 'fault' in result ? result.fault : result.profile;
}

test.each<[string, ProviderProfile, Partial<ProviderEditDraft>]>([
  ['welcome.errorRequired', LIST, { name: ' ' }],
  ['welcome.errorUrlScheme', LIST, { url: 'ftp://tv.example' }],
  ['welcome.errorXtreamCreds', ACCOUNT, { password: ' ' }],
  ['welcome.errorEpgScheme', LIST, { epgUrl: 'guide.xml' }],
  ['stalker.invalidMac', PORTAL, { macAddress: '00:1A' }],
  ['stalker.invalidPortalUrl', PORTAL, { url: 'http://' }],
  ['authFailed', LIVING, { password: 'red kettle' }],
  ['authFailed', PORTAL, { macAddress: '00:1A:79:00:00:01' }],
  ['connectionFailed', PORTAL, { url: 'http://127.0.0.1:1/c/' }],
])('%s', async (fault, profile, changes) => {
  expect(await edit(profile, changes)).toBe(fault);
});

test('an edit changes what was typed and keeps the rest', async () => {
  expect(isProviderEditDraftChanged(ACCOUNT, createProviderEditDraft(ACCOUNT))).toBe(false);
  expect(await edit(LIST, { name: ' Cabin ', epgUrl: ' http://tv.example/guide ' })).toEqual({
    ...LIST,
    name: 'Cabin',
    epgUrl: 'http://tv.example/guide',
  });
  expect(await edit({ ...LIST, epgUrl: 'http://tv.example/guide' }, { epgUrl: ' ' })).toEqual(LIST);
  expect(await edit(PORTAL, { name: 'Cabin' })).toMatchObject({ name: 'Cabin', deviceId: PORTAL.deviceId });
});

test.each<[string, Misbehaviour]>([
  ['is away', { match: 'player_api', hangUp: true }],
  ['is overloaded', { match: 'player_api', status: 503 }],
  ['stands behind the sign-in of a hotel', { match: 'player_api', body: '<html>Welcome to the Grand' }],
  ['does not answer', { match: 'player_api', silent: true }],
])('a new password is taken from whoever has a provider that %s', async (_, fault) => {
  const { setTimer } = clock;
  // All that takes longer than people wait takes for ever.
  vi.spyOn(clock, 'setTimer').mockImplementation((run, ms) =>
    ms > 10_000 ? () => {} : setTimer(run, ms / 50),
  );
  server.misbehave(fault);
  expect(await edit(LIVING, { password: 'red' })).toMatchObject({ password: 'red' });
});

test('an account that has run out can get another name', async () => {
  server.misbehave({ match: 'player_api', body: '{"user_info":{"auth":0,"status":"Expired"}}' });
  expect(await edit(LIVING, { name: 'Cabin' })).toMatchObject({ name: 'Cabin' });
});

test('a portal that has moved knows the device again', async () => {
  const next = await startProviderServer({ portal: 'new panel' });
  onTestFinished(next.close);
  const earlier = { ...PORTAL, deviceId: 'one', serialNumber: 'three' };
  const { url } = next.accounts.stalker;
  await createProfileClient({ ...earlier, url }).authenticate();
  expect(await edit(earlier, { url })).toMatchObject({ deviceId: 'one', serialNumber: 'three' });
  // It shuts out the home of a device that it does not know.
  expect(next.firewall.lockOuts).toBe(0);
});

const LOGIN = 'username=anna&password=blue';
test.each([
  ['http://old.example:8080/xmltv.php', 'https://new.example/xmltv.php'],
  [
    `http://old.example:8080/xmltv.php?${LOGIN}&x=1`,
    'https://new.example/xmltv.php?username=anna&password=red&x=1',
  ],
  ['http://guide.example/de.xml', 'http://guide.example/de.xml'],
])('when a playlist moves, its guide %s is %s', async (epgUrl, expected) => {
  const list = { ...LIST, url: `http://old.example:8080/get.php?${LOGIN}&type=m3u_plus`, epgUrl };
  const url = 'https://new.example/get.php?username=anna&password=red&type=m3u_plus';
  expect(await edit(list, { url })).toMatchObject({ url, epgUrl: expected });
  expect(await edit(list, { url, epgUrl: 'http://mine.example' })).toMatchObject({
    epgUrl: 'http://mine.example',
  });
  expect(await edit(list, { name: 'Cabin' })).toMatchObject({ epgUrl });
});

test('the guide of an account follows its new password and server', async () => {
  const edited = { ...ACCOUNT, password: 'red', syncPriority: 'normal' };
  expect(await edit(ACCOUNT, { password: 'red' })).toEqual(edited);
  const moved = { url: 'http://new.example', password: 'red' };
  expect(await edit(ACCOUNT, moved)).toEqual({ ...edited, ...moved });
  const own = 'http://guide.example';
  expect(await edit(ACCOUNT, { password: 'red', epgUrl: own })).toEqual({ ...edited, epgUrl: own });
});
