import { beforeEach, expect, test } from 'vitest';
import type { LibraryEditorRow } from '../../library/editor/libraryEditorTypes';
import type { EditorRequest } from '../../native/libraryEditorModule';
import type { ServedLibrary } from './editorService';
import { handleEditorRequest } from './handleEditorRequest';
import { LanEditorSession } from './LanEditorSession';
import { LAN_EDITOR_LIMITS } from './lanEditorLimits';

const NONCE = 'ab'.repeat(32);
const HOST = '192.168.1.20:8080';

let now: number;
let session: LanEditorSession;
let rows: LibraryEditorRow[];
let library: ServedLibrary;
let wait: Promise<void> | undefined;

beforeEach(() => {
  now = 5;
  let seed = 0;
  session = new LanEditorSession({
    serverId: 'tv',
    host: HOST,
    now: () => now,
    randomBytes(count) {
      seed += 16;
      return new Uint8Array(count).fill(seed);
    },
  });
  rows = ['a', 'b', 'c'].map((id) => ({
    key: `p:live:${id}`,
    title: id.toUpperCase(),
    mediaType: 'live',
    isAdult: false,
    isFavorite: true,
  }));
  wait = undefined;
  library = {
    revision: 7,
    listProviders: async () => [{ id: 'p', name: 'Home' }],
    async readPage(_scope, offset = 0, limit = 100) {
      await wait;
      const end = offset + limit;
      return {
        revision: library.revision,
        rows: rows.slice(offset, end),
        total: rows.length,
        nextOffset: end < rows.length ? end : null,
      };
    },
    async moveBefore({ expectedRevision }) {
      await wait;
      library.revision += 1;
      return { status: 'applied', revision: expectedRevision + 1 };
    },
    setFavorite: async ({ expectedRevision }) => ({ status: 'unchanged', revision: expectedRevision }),
  };
});

async function ask(path: string, { body, headers, ...more }: Partial<EditorRequest> = {}) {
  const isPost = body !== undefined;
  const reply = await handleEditorRequest(
    {
      serverId: 'tv',
      requestId: 'r1',
      method: isPost ? 'POST' : 'GET',
      path,
      headers: {
        Host: HOST,
        ...(isPost && { Origin: `http://${HOST}`, 'Content-Type': 'application/json' }),
        ...headers,
      },
      ...(isPost && { body }),
      ...more,
    },
    session,
    library,
  );
  return reply && [reply.status, JSON.parse(reply.body)];
}

function letIn(): Record<string, string> {
  const pairing = session.beginPairing(NONCE);
  if (pairing.status !== 'pending') throw new Error(pairing.status);
  session.approve(pairing.pairingId);
  const reply = session.pollPairing(pairing.pairingId, NONCE);
  if (reply.status !== 'approved') throw new Error(reply.status);
  return { Authorization: `Bearer ${reply.token}` };
}

test('the television lets one browser in, by the code that both show', async () => {
  const body = JSON.stringify({ clientNonce: NONCE });
  const pairingId = '10'.repeat(32);
  const expiresAt = 5 + LAN_EDITOR_LIMITS.pairingMs;
  expect(await ask('/pair', { body })).toEqual([
    202,
    { status: 'pending', pairingId, code: '101010', expiresAt },
  ]);
  expect(await ask('/pair', { body })).toEqual([409, { status: 'busy' }]);
  const poll = { body: JSON.stringify({ pairingId, clientNonce: NONCE }) };
  expect(await ask('/pair/status', poll)).toEqual([202, { status: 'pending' }]);
  expect(session.approve('another')).toEqual({ status: 'denied' });
  session.approve(pairingId);
  const token = '20'.repeat(32);
  // Again, for a page that has loaded anew.
  for (let time = 0; time < 2; time += 1) {
    expect(await ask('/pair/status', poll)).toEqual([200, { status: 'approved', token }]);
  }
  expect(await ask('/pair', { body })).toEqual([409, { status: 'busy' }]);
  const stranger = { body: JSON.stringify({ pairingId, clientNonce: 'cd'.repeat(32) }) };
  expect(await ask('/pair/status', stranger)).toEqual([403, { status: 'denied' }]);
  expect(await ask('/api/revision', { headers: { authorization: `Bearer ${token}` } })).toEqual([
    200,
    { revision: 7 },
  ]);
});

test('a request that nobody answers lapses, access that nobody uses does, too', () => {
  session.beginPairing(NONCE);
  now += LAN_EDITOR_LIMITS.pairingMs;
  expect(session.pendingPairing).toBeNull();
  const { Authorization = '' } = letIn();
  const token = Authorization.slice('Bearer '.length);
  now += LAN_EDITOR_LIMITS.idleMs - 1;
  // To look whether something has changed is no use.
  expect(session.authorize(token, false).status).toBe('authorized');
  now += 1;
  expect(session.authorize(token).status).toBe('ended');
  expect(session.ended).toBe(true);
  expect(session.beginPairing(NONCE).status).toBe('ended');
});

test('access ends after half an hour, however much it is used', () => {
  const { Authorization = '' } = letIn();
  const token = Authorization.slice('Bearer '.length);
  for (let minutes = 5; minutes < 30; minutes += 5) {
    now += 300_000;
    expect(session.authorize(token).status).toBe('authorized');
  }
  now += 300_000;
  expect(session.authorize(token).status).toBe('ended');
});

test.each<[what: string, path: string, request: Partial<EditorRequest>, status: number, word: string]>([
  ['two slashes', '//api', {}, 400, 'invalid'],
  ['a blank in the path', '/a b', {}, 400, 'invalid'],
  ['a header twice', '/', { headers: { host: HOST } }, 400, 'invalid'],
  ['long headers', '/', { headers: { x: 'x'.repeat(8_192) } }, 413, 'too_large'],
  ['another host', '/', { headers: { Host: 'evil.example' } }, 403, 'denied'],
  ['another origin', '/', { headers: { Origin: 'http://evil.example' } }, 403, 'denied'],
  ['another method', '/nowhere', { method: 'PUT' }, 405, 'method'],
  ['a POST without an origin', '/pair', { method: 'POST' }, 403, 'denied'],
  ['a query where none belongs', '/api/providers?x', {}, 400, 'invalid'],
  ['an unknown path', '/nowhere', {}, 404, 'not_found'],
  ['the wrong method', '/pair', {}, 405, 'method'],
  ['a file of the page', '/editor.js', {}, 503, 'asset_unavailable'],
  ['no JSON', '/pair', { body: '{' }, 400, 'invalid'],
  [
    'a charset',
    '/pair',
    { body: '{}', headers: { 'Content-Type': 'application/json; charset=utf-8' } },
    400,
    'invalid',
  ],
  ['no token', '/api/providers', {}, 403, 'denied'],
])('%s is refused before the library is touched', async (_what, path, request, status, word) => {
  library = null as never;
  const headers = { Host: HOST, ...(request.body && { Origin: `http://${HOST}` }), ...request.headers };
  expect(await ask(path, { ...request, headers })).toEqual([status, { error: word }]);
});

const CATEGORY = 'p:live:category:1';
const page = (query: string) =>
  `/api/page?kind=items&providerId=p&section=live&categoryKey=${CATEGORY}${query}`;

test('rows come page by page, without the marks that are not for browsers', async () => {
  const headers = letIn();
  expect(await ask(page('&offset=1&limit=1'), { headers })).toEqual([
    200,
    {
      revision: 7,
      rows: [{ key: 'p:live:b', title: 'B', mediaType: 'live', isFavorite: true }],
      total: 3,
      nextOffset: 2,
    },
  ]);
  for (const query of ['&limit=101', '&limit=0', '&offset=01', '&kind=items', '&x=1']) {
    expect(await ask(page(query), { headers })).toEqual([400, { error: 'invalid' }]);
  }
  expect(await ask('/api/page??kind=favorites', { headers })).toEqual([400, { error: 'invalid' }]);
  rows[0]!.key = 'q:live:a';
  expect(await ask(page(''), { headers })).toEqual([503, { error: 'unavailable' }]);
});

test('a group of a playlist is listed and opens, whatever its provider has put into its name', async () => {
  const headers = letIn();
  const key = 'p:live:category:Sports\tHD';
  rows = [{ key, title: 'Sports HD', isAdult: false }];
  const categories = await ask('/api/page?kind=categories&providerId=p&section=live', { headers });
  expect(categories).toMatchObject([200, { rows: [{ key }] }]);
  rows = [];
  const items = new URLSearchParams({ kind: 'items', providerId: 'p', section: 'live', categoryKey: key });
  expect(await ask(`/api/page?${items}`, { headers })).toMatchObject([200, { total: 0 }]);
});

const scope = { kind: 'items', providerId: 'p', section: 'live', categoryKey: CATEGORY };
const move = (change: object = {}) => ({
  body: JSON.stringify({
    scope,
    targetKey: 'p:live:c',
    beforeKey: 'p:live:a',
    expectedRevision: 7,
    ...change,
  }),
});

test('one move at a time, and only on the order that the browser has seen', async () => {
  const headers = letIn();
  let goOn = () => {};
  wait = new Promise((resolve) => {
    goOn = resolve;
  });
  const first = ask('/api/move', { ...move(), headers });
  expect(await ask('/api/move', { ...move(), headers })).toEqual([409, { error: 'conflict', revision: 7 }]);
  goOn();
  expect(await first).toEqual([200, { status: 'applied', revision: 8 }]);
  expect(await ask('/api/move', { ...move(), headers })).toEqual([409, { error: 'conflict', revision: 8 }]);
});

test.each([
  { targetKey: 'p:movie:c' },
  { targetKey: 'q:live:c' },
  { targetKey: 'p:live:%c3%bc' },
  { beforeKey: undefined },
  { beforeKey: '' },
  { expectedRevision: '7' },
  { scope: { ...scope, section: 'movie' } },
  { scope: { ...scope, categoryKey: 'p:live:category:' } },
  { more: 1 },
])('a move with %j is none', async (change) => {
  expect(await ask('/api/move', { ...move(change), headers: letIn() })).toEqual([400, { error: 'invalid' }]);
});

test('whoever was let in gets nothing more once the session has ended', async () => {
  const headers = letIn();
  let goOn = () => {};
  wait = new Promise((resolve) => {
    goOn = resolve;
  });
  const reading = ask(page(''), { headers });
  expect(await ask('/api/stop', { body: '{}', headers })).toBeNull();
  goOn();
  expect(await reading).toBeNull();
  expect(await ask('/api/revision', { headers })).toEqual([410, { error: 'ended' }]);
});
