/*
 * Runs the real controller and session against fake native modules, whose subscriptions hand the
 * test the `tell…` functions it uses to play the app, the network and the server. A request goes
 * in through `tellServer` and its answer is picked up from `replies`, while `stopped` records
 * which servers were closed. The modules are installed before the controller is imported, and each
 * test gets a mounted, focused controller with a known network. Most of the checks pair the
 * published state with the list of closed servers, as the two have to agree.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppStateName } from '../../native/appLifecycle';
import type { EditorReply, LibraryEditorEvent } from '../../native/libraryEditorModule';
import { installNativeModules } from '../../native/nativeModules';
import type { NetworkReport } from '../../native/networkState';
import type { ServedLibrary } from './editorService';
import { LAN_EDITOR_LIMITS } from './lanEditorLimits';

const HOST = '192.168.1.20:8080';
/**
 * 64 lowercase hex characters, the form that the session demands of a client nonce.
 */
const NONCE = 'ab'.repeat(32);
const HOME: NetworkReport = { type: 'wifi', isConnected: true, ipAddress: '192.168.1.20' };

/**
 * Not reset between tests. That does no harm, as a session measures its limits from the moment it
 * was created or used.
 */
let now = 0;
let openServer: () => Promise<{ serverId: string; baseUrl: string }>;
let stopped: string[];
let replies: (EditorReply | null)[];
let tellServer: (event: LibraryEditorEvent) => void;
let tellApp: (state: AppStateName) => void;
let tellNetwork: (report: NetworkReport) => void;

installNativeModules({
  appLifecycle: {
    current: () => 'active',
    subscribe(run) {
      tellApp = run;
      return () => {};
    },
  },
  networkState: {
    subscribe(run) {
      tellNetwork = run;
      return () => {};
    },
  },
  libraryEditorModule: {
    start: () => openServer(),
    claimRequest: async () => true,
    respond: async (_serverId, _requestId, reply) => void replies.push(reply),
    stop: async (serverId) => void stopped.push(serverId),
    subscribe(run) {
      tellServer = run;
      return () => {};
    },
  },
});
const { clock } = await import('../../native/clock');
const { LanEditorController } = await import('./LanEditorController');

let controller: InstanceType<typeof LanEditorController>;
let unmount: () => void;
const state = () => controller.published.get();

beforeEach(() => {
  // Only the interval functions are faked: `post` waits on a real `setImmediate`, which would
  // otherwise never fire.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  // Has to be in place before a start, because the controller hands the clock function to the
  // session at that moment.
  vi.spyOn(clock, 'monotonicNow').mockImplementation(() => now);
  openServer = async () => ({ serverId: 'tv', baseUrl: `http://${HOST}` });
  stopped = [];
  replies = [];
  controller = new LanEditorController(() => ({ revision: 7 }) as ServedLibrary);
  unmount = controller.mount();
  controller.followScreen(true);
  controller.followProfiles(['a', 'b']);
  // The first report after mounting is only remembered. It gives the later ones something to
  // differ from.
  tellNetwork(HOME);
});
afterEach(() => {
  unmount();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** As a browser does it; gives what it is told, or nothing when nobody answers. */
async function post(path: string, body: object, token = '') {
  const headers = {
    host: HOST,
    origin: `http://${HOST}`,
    'content-type': 'application/json',
    ...(token && { authorization: `Bearer ${token}` }),
  };
  const request = { serverId: 'tv', requestId: 'r', method: 'POST', path, headers };
  // Taken before the request goes out, so `replies[count]` is the answer to this request, or
  // undefined when none came.
  const count = replies.length;
  tellServer({ name: 'onLibraryEditorRequest', request: { ...request, body: JSON.stringify(body) } });
  await new Promise(setImmediate);
  const reply = replies[count];
  return reply ? JSON.parse(reply.body) : undefined;
}

/**
 * Goes the whole way of a browser: ask to pair, be approved at the television, then fetch the
 * token with the same pairing id and nonce.
 */
async function letIn(): Promise<string> {
  await controller.start();
  const { pairingId, code } = await post('/pair', { clientNonce: NONCE });
  expect(state()).toMatchObject({ status: 'listening', pendingPairing: { code } });
  controller.approve();
  expect(state()).toEqual({ status: 'paired', baseUrl: `http://${HOST}`, pendingPairing: null });
  return (await post('/pair/status', { pairingId, clientNonce: NONCE })).token;
}

test.each<[what: string, act: (token: string) => unknown]>([
  ['another screen', () => controller.followScreen(false)],
  ['an app that is not looked at', () => tellApp('background')],
  ['a network that is gone', () => tellNetwork({ ...HOME, isConnected: false })],
  ['another address', () => tellNetwork({ ...HOME, ipAddress: '192.168.1.21' })],
  ['a provider that was removed', () => controller.followProfiles(['b', 'c'])],
  ['a server that stopped by itself', () => tellServer({ name: 'onLibraryEditorStopped', serverId: 'tv' })],
  ['the browser', (token) => post('/api/stop', {}, token)],
  [
    'access that nobody used',
    () => {
      // Access lapses at exactly `lastUsedAt + idleMs`. Moving the clock alone publishes nothing;
      // the 500 ms tick makes the controller look at the session and close it.
      now += LAN_EDITOR_LIMITS.idleMs;
      vi.advanceTimersByTime(500);
    },
  ],
])('%s ends the session and its server', async (_what, act) => {
  const token = await letIn();
  await act(token);
  expect(state()).toEqual({ status: 'ended', baseUrl: null, pendingPairing: null });
  expect(stopped).toEqual(['tv']);
  const count = replies.length;
  // With the session gone, the controller drops the request before claiming it, so nothing is
  // added to `replies`.
  expect(await post('/pair', { clientNonce: NONCE })).toBeUndefined();
  expect(replies).toHaveLength(count);
});

test('a panel that goes away takes its server with it', async () => {
  await letIn();
  unmount();
  expect(stopped).toEqual(['tv']);
});

test('what changes nothing for the browser leaves it in', async () => {
  await letIn();
  // A new object with the same contents: reports are compared by value, not by identity.
  tellNetwork({ ...HOME });
  // An added profile takes none away, so it is no reason to stop.
  controller.followProfiles(['a', 'b', 'c']);
  // A stop notice for another server id is remembered but leaves the running session alone.
  tellServer({ name: 'onLibraryEditorStopped', serverId: 'older' });
  vi.advanceTimersByTime(500);
  expect([state().status, stopped]).toEqual(['paired', []]);
});

test('a server that comes too late is closed at once', async () => {
  // A placeholder until `openServer` runs. The controller calls it before its first await, so
  // `arrive` is the real resolver by the time `start()` returns.
  let arrive = (_server: { serverId: string; baseUrl: string }) => {};
  openServer = () => new Promise((resolve) => (arrive = resolve));
  const late = controller.start();
  expect(state().status).toBe('starting');
  // Makes the pending start stale. When its server arrives, that start closes it and leaves the
  // published state as `stop` set it.
  controller.stop();
  arrive({ serverId: 'late', baseUrl: `http://${HOST}` });
  await late;
  expect([state().status, stopped]).toEqual(['ended', ['late']]);

  const dead = controller.start();
  // Here the notice of the stop overtakes the result of the start. The controller remembers the
  // id, so it does not open a session on a server that is already gone.
  tellServer({ name: 'onLibraryEditorStopped', serverId: 'dead' });
  arrive({ serverId: 'dead', baseUrl: `http://${HOST}` });
  await dead;
  expect([state().status, stopped]).toEqual(['ended', ['late', 'dead']]);
});

test('a server that no browser could name is closed, and the person can try again', async () => {
  openServer = async () => ({ serverId: 'tv', baseUrl: 'http://192.168.1.20:80' });
  await controller.start();
  expect([state().status, stopped]).toEqual(['error', ['tv']]);
  // This start fails before there is a server, so nothing more is stopped. That it gets this far
  // shows that the earlier error did not block a new start.
  openServer = () => Promise.reject(new Error('No home network'));
  await controller.start();
  expect([state().status, stopped]).toEqual(['error', ['tv']]);
});
