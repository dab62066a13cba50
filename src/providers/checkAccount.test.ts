import { afterAll, expect, test } from 'vitest';
import type { Misbehaviour } from '../../tests/provider/misbehaviour';
import { startProviderServer } from '../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../core/providerProfile';
import { checkAccount, findRefusal } from './checkAccount';
import { createStalkerCredentials } from './stalker/stalkerCredentials';

const server = await startProviderServer({ panel: 'old' });
afterAll(() => server.close());

const { xtream, stalker } = server.accounts;
const xtreamProfile = { id: 'x', name: 'X', type: 'xtream' as const, ...xtream };
const stalkerProfile: ProviderProfile = {
  id: 's',
  name: 'S',
  type: 'stalker',
  url: stalker.url,
  ...createStalkerCredentials(stalker.macAddress),
};

test.each<[string, ProviderProfile, string | null]>([
  ['the right password', xtreamProfile, null],
  ['a wrong password', { ...xtreamProfile, password: 'red kettle' }, 'authFailed'],
  ['an older address', { ...xtreamProfile, url: undefined, serverUrl: xtream.url }, null],
  ['a page that is no server', { ...xtreamProfile, url: `${xtream.url}/nowhere` }, 'accountRefused'],
  ['a server that is gone', { ...xtreamProfile, url: 'http://127.0.0.1:1' }, 'connectionFailed'],
  ['a known device', stalkerProfile, null],
  ['a playlist', { id: 'm', name: 'M', type: 'm3u', url: 'http://127.0.0.1:1' }, null],
])('%s', async (_, profile, fault) => {
  expect(await checkAccount(profile)).toBe(fault);
});

test('a portal that refuses the device', async () => {
  server.misbehave({ match: 'action=handshake', status: 403 });
  // With the session that is there, nobody has to sign in.
  expect(await checkAccount(stalkerProfile)).toBeNull();
  server.portal.signInElsewhere();
  // The original gives the session back.
  expect(await checkAccount(stalkerProfile)).toBe(
    server.portal.kind === 'original portal' ? null : 'authFailed',
  );
  server.behave();
  const profile = { js: { status: 1, msg: 'old firmware', block_msg: 'Too old.<br>Please update.' } };
  server.misbehave({ match: 'action=get_profile', body: JSON.stringify(profile) });
  expect(await checkAccount(stalkerProfile)).toEqual({ reason: 'Too old. Please update.' });
});

test.each<[string, Misbehaviour]>([
  ['shows nobody whom it refuses', { match: 'player_api', status: 404, body: '<html>404 Not Found</html>' }],
  [
    'lets an expired account sign in, and nothing more',
    {
      match: 'player_api',
      change: ({ user_info: account }) => Object.assign(account, { status: 'Expired' }),
    },
  ],
])('a server that %s', async (_, misbehaviour) => {
  server.misbehave(misbehaviour);
  expect([await checkAccount(xtreamProfile), await findRefusal(xtreamProfile)]).toEqual([
    'accountRefused',
    'accountRefused',
  ]);
});
