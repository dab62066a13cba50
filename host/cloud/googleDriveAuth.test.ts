import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { clearGoogleProviderSyncTokens } from '../../src/core/storage/googleProviderSyncTokens';
import { googleServicesAt } from '../../src/native/googleServices';
import { secureStore } from '../../src/native/secureStore';
import { type CloudServer, startCloudServer } from '../../tests/cloud/startCloudServer';
import { createGoogleDriveAuth } from './createGoogleDriveAuth';
import { readOAuthClient } from './readOAuthClient';

let cloud: CloudServer;
beforeAll(async () => {
  cloud = await startCloudServer();
});
afterAll(() => cloud.close());
beforeEach(async () => {
  cloud.behave();
  cloud.signIn.consent = 'person';
  cloud.signIn.grantsScope = true;
  await clearGoogleProviderSyncTokens();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A computer whose browser shows what it is told to open. */
function createComputer(secret = cloud.client.secret) {
  const pages: string[] = [];
  const auth = createGoogleDriveAuth({
    client: { ...cloud.client, secret },
    services: googleServicesAt(cloud.origin),
    secureStore,
    openAddress: async (address) => void pages.push(address),
  });
  async function newPage(): Promise<string> {
    await expect.poll(() => pages.length).toBeGreaterThan(0);
    return pages.shift() as string;
  }
  return { auth, newPage };
}

type Button = 'Allow' | 'Cancel';

/** Where a button of the consent page leads. */
async function targetOf(page: string, button: Button): Promise<URL> {
  const [, path = ''] = new RegExp(`href="([^"]+)">${button}`).exec(await (await fetch(page)).text()) ?? [];
  return new URL(path.replaceAll('&amp;', '&'), page);
}

async function readTitle(address: string | URL, language = 'en'): Promise<string> {
  const reply = await fetch(address, { headers: { 'accept-language': language } });
  return /<h1>(.*)<\/h1>/.exec(await reply.text())?.[1] ?? '';
}

/** Presses a button of the consent page and reads what the browser shows then. */
const press = async (page: string, button: Button, language?: string) =>
  readTitle(await targetOf(page, button), language);

const because = (code: string) => expect.objectContaining({ code });
const tokenRequests = () => cloud.requests.filter((each) => each === 'POST /token').length;

test('a person lets the app in once, and it stays in until all data is cleared', async () => {
  const { auth, newPage } = createComputer();
  await expect(auth.authorize(false)).rejects.toEqual(because('E_GOOGLE_AUTH_REQUIRED'));
  const signingIn = auth.authorize(true);
  expect(await press(await newPage(), 'Allow', 'sv, de-AT;q=0.8')).toBe('Velmora ist verbunden');
  const token = await signingIn;
  expect(await auth.authorize(false)).toBe(token);

  // After a restart, two who ask together get one token.
  const restarted = createComputer().auth;
  const before = tokenRequests();
  const [fresh, same] = await Promise.all([restarted.authorize(false), restarted.authorize(false)]);
  expect([fresh === token, same === fresh, tokenRequests() - before]).toEqual([false, true, 1]);
  await restarted.clearToken(fresh);
  expect(await restarted.authorize(false)).not.toBe(fresh);

  await clearGoogleProviderSyncTokens();
  await expect(restarted.authorize(false)).rejects.toEqual(because('E_GOOGLE_AUTH_REQUIRED'));
});

test('a refusal, a box left empty and a second try end a sign-in, and no other page does', async () => {
  const { auth, newPage } = createComputer();
  const refused = expect(auth.authorize(true)).rejects.toEqual(because('E_GOOGLE_AUTH_CANCELLED'));
  const page = await newPage();
  const back = new URL(page).searchParams.get('redirect_uri') ?? '';
  for (const forged of ['', '/', '?code=stolen', '?code=stolen&state=guessed', '?error=access_denied']) {
    expect((await fetch(back + forged)).status).toBe(400);
  }
  expect(await press(page, 'Cancel')).toBe('Velmora is not connected');
  await refused;
  await expect(fetch(back)).rejects.toThrow();

  cloud.signIn.grantsScope = false;
  const withoutScope = expect(auth.authorize(true)).rejects.toEqual(because('E_GOOGLE_SCOPE_DENIED'));
  expect(await press(await newPage(), 'Allow')).toBe('Velmora is not connected');
  await withoutScope;
  cloud.signIn.grantsScope = true;

  const first = expect(auth.authorize(true)).rejects.toEqual(because('E_GOOGLE_AUTH_CANCELLED'));
  await newPage();
  const second = auth.authorize(true);
  await first;
  expect(await press(await newPage(), 'Allow')).toBe('Velmora is connected');
  expect(await auth.authorize(false)).toBe(await second);
});

test.each<[Button, title: string]>([
  ['Allow', 'Velmora is connected'],
  ['Cancel', 'Velmora is not connected'],
])('a browser that loads the page behind "%s" again is told the same', async (button, title) => {
  const { auth, newPage } = createComputer();
  const signedIn = auth.authorize(true).then(
    () => true,
    () => false,
  );
  const before = tokenRequests();
  const consent = await fetch(await targetOf(await newPage(), button), { redirect: 'manual' });
  const answer = consent.headers.get('location') ?? '';
  expect(await Promise.all([readTitle(answer), readTitle(answer)])).toEqual([title, title]);
  expect(await signedIn).toBe(button === 'Allow');
  expect(await readTitle(answer)).toBe(title);
  expect(tokenRequests() - before).toBe(button === 'Allow' ? 1 : 0);
});

test('a page of the cloud that leads nobody back leaves the way free for another try', async () => {
  const { auth, newPage } = createComputer();
  cloud.signIn.consent = 'blocked';
  const first = expect(auth.authorize(true)).rejects.toEqual(because('E_GOOGLE_AUTH_CANCELLED'));
  expect((await fetch(await newPage())).status).toBe(403);
  cloud.signIn.consent = 'always';
  const second = auth.authorize(true);
  await first;
  expect(await readTitle(await newPage())).toBe('Velmora is connected');
  expect(await auth.authorize(false)).toBe(await second);
});

test('whoever does not answer for five minutes has not signed in', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { auth, newPage } = createComputer();
  let outcome: unknown = 'waiting';
  const ended = auth.authorize(true).catch((error) => {
    outcome = error;
  });
  const page = await vi.waitFor(newPage);
  vi.advanceTimersByTime(299_999);
  expect(outcome).toBe('waiting');
  vi.advanceTimersByTime(1);
  await ended;
  expect(outcome).toEqual(because('E_GOOGLE_AUTH_CANCELLED'));
  await expect(press(page, 'Allow')).rejects.toThrow();
});

test('what the cloud no longer honours is forgotten, and what fails for a moment is not', async () => {
  const { auth, newPage } = createComputer();
  cloud.signIn.consent = 'always';
  const signingIn = auth.authorize(true);
  await fetch(await newPage());
  await auth.clearToken(await signingIn);

  cloud.misbehave({ match: '/token', status: 503 });
  const failure = await auth.authorize(false).catch((error) => error);
  expect(failure).toBeInstanceOf(Error);
  expect(failure.code).toBeUndefined();
  cloud.behave();
  await auth.clearToken(await auth.authorize(false));

  const unknown = createComputer('wrong').auth;
  await expect(unknown.authorize(false)).rejects.toEqual(because('E_GOOGLE_AUTH_UNAVAILABLE'));

  cloud.signIn.revoke();
  const before = tokenRequests();
  for (let attempt = 0; attempt < 2; attempt += 1) {
    await expect(auth.authorize(false)).rejects.toEqual(because('E_GOOGLE_AUTH_REQUIRED'));
  }
  expect(tokenRequests() - before).toBe(1);
});

test('the OAuth client must be its owner’s alone', () => {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-client-'));
  const file = join(directory, 'google-client.json');
  const warnings: string[] = [];
  const read = () => readOAuthClient(directory, (message) => warnings.push(message));
  expect([read(), warnings]).toEqual([null, []]);

  const installed = { client_id: 'an id', project_id: 'tv', client_secret: 'a secret' };
  writeFileSync(file, JSON.stringify({ installed }), { mode: 0o600 });
  expect([read(), warnings]).toEqual([{ id: 'an id', secret: 'a secret' }, []]);
  chmodSync(file, 0o640);
  expect([read(), warnings.pop()]).toEqual([null, expect.stringContaining(`chmod 600 "${file}"`)]);
  writeFileSync(file, '{"web":{}}');
  chmodSync(file, 0o600);
  expect([read(), warnings.pop()]).toEqual([null, expect.stringContaining('no client for a desktop app')]);
  writeFileSync(file, JSON.stringify({ installed: { ...installed, client_secret: undefined } }));
  expect([read(), warnings.pop()]).toEqual([null, expect.stringContaining('lacks the secret')]);
  rmSync(directory, { recursive: true });
});
