import { expect, test } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import { EMPTY_FORM, formOfProfile, type ProviderForm } from './providerForm';
import { readProviderForm } from './readProviderForm';

const GUIDES = { epgUrl: 'http://guide.example', additionalEpgUrls: ['http://more.example'] };
const MAC = '00:1A:79:12:34:56';
const read = (changed: Partial<ProviderForm>, edited?: ProviderProfile) => {
  const form = { ...EMPTY_FORM, name: 'Home', url: 'https://tv.example', ...changed };
  const result = readProviderForm(form, edited);
  return 'fault' in result ? result.fault : result.profile;
};

test.each<[string, Partial<ProviderForm>]>([
  ['welcome.errorRequired', { url: '  ' }],
  ['welcome.errorRequired', { type: 'linkvane', name: ' ' }],
  ['welcome.errorUrlScheme', { url: 'tv.example:8080' }],
  ['welcome.errorUrlScheme', { url: 'ftp://tv.example' }],
  ['welcome.errorEpgScheme', { type: 'm3u', guideUrl: 'guide.xml' }],
  ['welcome.errorXtreamCreds', { username: 'anna' }],
  ['welcome.errorXtreamCreds', { username: 'anna', password: '  ' }],
  ['welcome.errorXtreamCreds', { username: ' ', password: 'blue kettle' }],
  ['stalker.invalidPortalUrl', { type: 'stalker', url: 'http://', macAddress: MAC }],
  ['stalker.invalidMac', { type: 'stalker', macAddress: '00:1A:79:12:34:5' }],
])('%s: %o', (fault, changed) => {
  expect(read(changed)).toBe(fault);
});

test('a profile has what its kind needs, and nothing that was typed for another kind', () => {
  const typed = { username: 'anna', password: ' blue kettle ', guideUrl: ' https://tv.example/guide.xml ' };
  const common = { id: expect.stringMatching(/^[\da-f-]{36}$/), name: 'Home', icon: 'dns' };
  expect(read({ ...typed, url: ' HTTPS://tv.example ' })).toEqual({
    ...common,
    type: 'xtream',
    url: 'HTTPS://tv.example',
    username: 'anna',
    password: ' blue kettle ',
    syncPriority: 'normal',
  });
  const url = 'https://tv.example';
  expect(read({ ...typed, type: 'linkvane' })).toEqual({ ...common, type: 'linkvane', url });
  const epgUrl = 'https://tv.example/guide.xml';
  expect(read({ ...typed, type: 'm3u' })).toEqual({ ...common, type: 'm3u', url, epgUrl });
  expect(read({ type: 'm3u', guideUrl: ' ' })).toEqual({ ...common, type: 'm3u', url });
});

test.each<[string, Partial<ProviderProfile>, Partial<ProviderProfile>]>([
  ['an account', { type: 'xtream', username: 'anna', password: 'blue', ...GUIDES }, GUIDES],
  ['a share link', { type: 'linkvane', ...GUIDES }, GUIDES],
  [
    'an account with the guide of its server',
    { type: 'xtream', username: 'anna', epgUrl: 'https://tv.example/xmltv.php?username=anna&password=' },
    { epgUrl: undefined },
  ],
])('%s with a new login keeps the guides that people gave it', (_, fields, kept) => {
  const saved = { id: 'a', name: 'Home', url: 'https://tv.example', ...fields } as ProviderProfile;
  const { epgUrl, additionalEpgUrls } = read(
    { ...formOfProfile(saved), password: 'red' },
    saved,
  ) as ProviderProfile;
  expect({ epgUrl, additionalEpgUrls }).toEqual(kept);
});

test('a portal gets its device back as long as the MAC address does not change', () => {
  const saved: ProviderProfile = {
    id: 'portal',
    name: 'Portal',
    type: 'stalker',
    url: 'http://tv.example',
    portalEndpoint: 'http://tv.example/portal.php',
    macAddress: MAC,
    deviceId: 'one',
    deviceId2: 'two',
    serialNumber: 'three',
    epgUrl: 'http://tv.example/guide.xml',
    additionalEpgUrls: ['http://more.example'],
    icon: 'live-tv',
  };
  const form = formOfProfile(saved);
  expect(read(form, saved)).toEqual(saved);
  const typed = { ...form, url: 'http://tv.example/portal.php?a=1', macAddress: '001a79-123456' };
  expect(read(typed, saved)).toEqual(saved);

  const newDevice = { id: 'portal', deviceId: expect.stringMatching(/^[\dA-F]{64}$/) };
  expect(read({ ...form, macAddress: '00:1A:79:00:00:00' }, saved)).toMatchObject(newDevice);
  const moved = { ...form, url: 'http://new.example/c/' };
  expect(read(moved, saved)).toMatchObject({ deviceId: 'one', serialNumber: 'three' });
  expect(read(moved, saved)).not.toHaveProperty('portalEndpoint');
  expect(read(form, { ...saved, deviceId2: undefined })).toMatchObject(newDevice);
});
