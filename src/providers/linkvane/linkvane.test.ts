/*
 * Checks how a share link becomes server addresses with a token, and how the player API's answer
 * becomes account facts. Most cases talk to one local provider server that is started once; before
 * each test it is told to behave and its list of requests is emptied. Errors are compared as
 * "name: message", so a test pins the kind of failure and its text together.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import { buildLinkvaneConfig } from './linkvaneConfig';
import { isLinkvaneExpiredUserInfo, loadLinkvaneProviderInfo } from './loadLinkvaneProviderInfo';
import { resolveLinkvaneConfig } from './resolveLinkvaneConfig';

let server: ProviderServer;
beforeAll(async () => {
  server = await startProviderServer();
});
afterAll(() => server.close());
beforeEach(() => {
  server.behave();
  server.requests.length = 0;
});

/**
 * The plus and the slash need encoding in a query: a bare plus would be read back as a space.
 */
const TOKEN = 'evening+sun/2026';
const INVALID = 'Invalid Linkvane link. No token found.';
const outcome = (link: string) =>
  resolveLinkvaneConfig(link).catch((error: Error) => `${error.name}: ${error.message}`);

test('a direct link needs no request and keeps nothing but server and token', async () => {
  // Outer spaces, login, path, other parameters and fragment are dropped, and the host comes out
  // in lower case. The token is decoded to "a+b/c" and encoded again for the addresses.
  expect(await resolveLinkvaneConfig(' http://joe:pw@TV.example:8080/a/b?x=1&token=a%2Bb%2Fc# ')).toEqual({
    token: 'a+b/c',
    origin: 'http://tv.example:8080',
    playlistUrl: 'http://tv.example:8080/get.php?token=a%2Bb%2Fc&type=m3u_plus',
    epgUrl: 'http://tv.example:8080/xmltv.php?token=a%2Bb%2Fc',
    apiBase: 'http://tv.example:8080/player_api.php?token=a%2Bb%2Fc',
  });
});

test('a short link leads to its account', async () => {
  expect(await resolveLinkvaneConfig(`${server.accounts.linkvane.url}/?from=chat`)).toEqual(
    buildLinkvaneConfig(server.origin, TOKEN),
  );
  // The reply with the redirect held back already shows the target, so no second request follows.
  expect(server.requests.map((request) => request.path)).toEqual(['/share/summer']);
});

test('a redirect to another host keeps the addresses on the server of the short link', async () => {
  // Of this target only the token is used; the origin still comes from the short link.
  server.misbehave({ match: '/share/', redirectTo: 'http://127.0.0.1:1/get.php?token=moved' });
  expect(await resolveLinkvaneConfig(server.accounts.linkvane.url)).toEqual(
    buildLinkvaneConfig(server.origin, 'moved'),
  );
});

test.each([
  ['an unknown link', '/share/winter', undefined, 'LinkvaneExpiredError: Linkvane expired'],
  [
    'a missing page that says nothing of a link',
    '/share/summer',
    { status: 404, body: 'nginx' },
    `Error: ${INVALID}`,
  ],
  ['a longer path', '/share/a/b', undefined, `Error: ${INVALID}`],
  ['a server that breaks off', '/share/summer', { hangUp: true }, 'Error: Network error: Failed'],
])('%s', async (_, path, fault, expected) => {
  if (fault) server.misbehave({ match: path, ...fault });
  expect(await outcome(server.origin + path)).toBe(expected);
});

const NOW = 1_000_000;
// The end second itself still counts as valid, and an end of 0 sets no limit. A start in the
// future outweighs the message, and a refusal without the word "expired" is no expiry.
test.each([
  [{ valid_until: NOW }, false],
  [{ valid_until: String(NOW - 1) }, true],
  [{ valid_until: 0 }, false],
  [{ auth: '0', message: 'Account EXPIRED' }, true],
  [{ auth: '0', message: 'Account expired', valid_from: NOW + 1 }, false],
  [{ auth: 0, message: 'Too many devices' }, false],
])('%j has expired: %s', (user, expected) => {
  expect(isLinkvaneExpiredUserInfo(user, NOW)).toBe(expected);
});

test('the account facts come from the player API', async () => {
  const other = await startProviderServer();
  const { apiBase } = buildLinkvaneConfig(other.origin, TOKEN);
  const facts = await loadLinkvaneProviderInfo(apiBase);
  expect(facts).toMatchObject({ isExpired: false, providerInfo: { maxConnections: '2', isValidNow: true } });
  // A page in place of JSON must end in the connection error, not in empty facts.
  other.misbehave({ match: 'player_api', body: '<html>' });
  await expect(loadLinkvaneProviderInfo(apiBase, {}, { logFailure: false })).rejects.toThrow(
    'Connection to the server failed',
  );
  // This server belongs to the test alone; afterAll closes just the shared one.
  await other.close();
});
