import { afterAll, expect, onTestFinished, test } from 'vitest';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { createStalkerCredentials } from '../../providers/stalker/stalkerCredentials';
import {
  createProviderEditDraft,
  isProviderEditDraftChanged,
  type ProviderEditDraft,
  readProviderEdit,
} from './providerEdit';

const server = await startProviderServer();
afterAll(() => server.close());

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

test('a portal that has moved knows the device again', async () => {
  const next = await startProviderServer();
  onTestFinished(next.close);
  next.bindPortalTo(PORTAL.deviceId ?? '');
  expect(await edit(PORTAL, { url: next.accounts.stalker.url })).toMatchObject({ deviceId: PORTAL.deviceId });
});

test('the guide of an account follows its new password', async () => {
  const edited = { ...ACCOUNT, password: 'red', syncPriority: 'normal' };
  expect(await edit(ACCOUNT, { password: 'red' })).toEqual(edited);
  const own = 'http://guide.example';
  expect(await edit(ACCOUNT, { password: 'red', epgUrl: own })).toEqual({ ...edited, epgUrl: own });
});
