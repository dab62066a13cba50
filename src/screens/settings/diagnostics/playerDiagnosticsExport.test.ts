import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AsyncStorage } from '../../../core/storage/asyncStorage';
import { PLAYBACK_OBSERVATIONS_STORAGE_KEY } from '../../../core/storage/storageKeys';
import { fileStore } from '../../../native/fileStore';
import { share } from '../../../native/share';
import { getPlayerDiagnosticsClientContext } from './playerDiagnosticsClientContext';
import { exportPlayerDiagnostics, submitPlayerDiagnostics } from './playerDiagnosticsExport';

const SEEN = {
  version: 1,
  sourceHash: 'a1',
  runtimePlatform: 'android-tv',
  isTV: true,
  backend: 'android-vlplayerkit',
  effectivePlayer: 'vlplayer',
  outcome: 'failed',
  count: 1,
  firstSeenAt: 1,
  lastSeenAt: 1,
};

const store = (...seen: object[]) =>
  AsyncStorage.setItem(
    PLAYBACK_OBSERVATIONS_STORAGE_KEY,
    JSON.stringify(seen.map((each) => ({ ...SEEN, ...each }))),
  );

async function readExport() {
  const result = await exportPlayerDiagnostics(5);
  if (!result.ok) throw new Error(result.error);
  return { result, file: await fileStore.readText(result.fileUri) };
}

beforeEach(() => store());
afterEach(() => vi.restoreAllMocks());

test('without anything seen the report is empty but for the device', async () => {
  vi.spyOn(share, 'isAvailable').mockResolvedValue(false);
  const { result, file } = await readExport();
  expect(result).toMatchObject({ observationCount: 0, shared: false });
  expect(result.fileUri).toMatch(/^file:\/\/.*\/player-diagnostics-v1\.json$/);
  expect(JSON.parse(file)).toEqual({
    version: 1,
    generatedAt: 5,
    client: getPlayerDiagnosticsClientContext(),
    summary: {},
    report: { version: 1, generatedAt: 5, observationCount: 0, entries: [] },
    observations: [],
  });
});

test('no address and no login gets into the file, wherever it was noted', async () => {
  vi.spyOn(share, 'isAvailable').mockResolvedValue(true);
  vi.spyOn(share, 'shareFile').mockRejectedValue(new DOMException('', 'AbortError'));
  await store(
    { reason: 'http://tv.example/live/anna/blue/1.ts', errorKind: ' http-authorization ' },
    { reason: 'cannot open rtsp://anna:blue@tv.example/1', sourceHash: 'http://tv.example' },
    { reason: 'GET /live/anna/blue/1.ts', streamIdHash: 'username=anna', messageHash: ' ' },
    { reason: 'try user=anna', errorKind: 'password=blue', streamProfile: { from: ['HTTP://TV.example/'] } },
    { reason: ' stalled ', sourceHash: '', lastSeenAt: 3, streamProfile: { codec: 'h264' } },
  );
  const { result, file } = await readExport();
  expect(result).toMatchObject({ observationCount: 5, shared: false });
  expect(file).not.toMatch(/anna|blue|example/i);
  const { observations, summary } = JSON.parse(file);
  expect(observations).toEqual([
    { ...SEEN, reason: 'http-authorization', errorKind: 'http-authorization' },
    { ...SEEN, reason: 'redacted', sourceHash: 'redacted' },
    { ...SEEN, reason: 'redacted', streamIdHash: 'redacted' },
    { ...SEEN, reason: 'redacted', errorKind: 'redacted', streamProfile: { from: ['redacted'] } },
    { ...SEEN, reason: 'stalled', sourceHash: 'redacted', lastSeenAt: 3, streamProfile: { codec: 'h264' } },
  ]);
  expect(summary).toEqual({
    selectedPlayer: 'vlplayer',
    activeBackend: 'android-vlplayerkit',
    streamProfile: { codec: 'h264' },
  });
});

test('a server, a device and a login are private in whatever words an error names them', async () => {
  const reasons = [
    'Unable to resolve host "tv.example"',
    'connect ECONNREFUSED 192.168.1.5:8080',
    'anna:blue@tv',
    'no portal for 00:1A:79:12:34:56',
    'Authorization: blue',
  ];
  const harmless = {
    reason: 'HTTP 403 after 10.5 s',
    streamProfile: { codecs: 'hvc1.2.4.L153.B0,mp4a.40.2' },
  };
  vi.spyOn(share, 'isAvailable').mockResolvedValue(false);
  await store(...reasons.map((reason) => ({ reason })), harmless);
  const { observations } = JSON.parse((await readExport()).file);
  expect(observations).toEqual([
    ...reasons.map(() => ({ ...SEEN, reason: 'redacted' })),
    { ...SEEN, ...harmless },
  ]);
});

test('the service answers with a number for the report, or it was not taken', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const received: string[] = [];
  const answers: Record<string, [number, string]> = {
    '/taken': [200, '{"reportId":17}'],
    '/nameless': [200, '{}'],
    '/refused': [500, '{"reportId":"x"}'],
    '/broken': [500, '<html>'],
  };
  const server = createServer(async (request, response) => {
    received.push(await text(request));
    const [status, body] = answers[request.url ?? ''] ?? [404, ''];
    response.writeHead(status).end(body);
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const { port } = server.address() as AddressInfo;
  const send = (path: string) =>
    submitPlayerDiagnostics({ generatedAt: 5, endpoint: `http://127.0.0.1:${port}${path}` });
  await store({});
  expect(await send('/taken')).toEqual({ ok: true, reportId: '17', observationCount: 1 });
  expect(received).toEqual([(await readExport()).file]);
  expect(await send('/nameless')).toEqual({ ok: false, error: 'server-rejected' });
  expect(await send('/refused')).toEqual({ ok: false, error: 'server-rejected' });
  expect(await send('/broken')).toEqual({ ok: false, error: 'submit-failed' });
  server.closeAllConnections();
  await new Promise((done) => server.close(done));
  expect(await send('/taken')).toEqual({ ok: false, error: 'submit-failed' });
  // This build names no service.
  expect(await submitPlayerDiagnostics()).toEqual({ ok: false, error: 'submit-failed' });
});

test('a device is a tablet from 720 on, whichever way it is held', () => {
  const classOf = (isTV: boolean, width: number, height: number) =>
    getPlayerDiagnosticsClientContext({ platformOS: 'android', isTV, width, height }).deviceClass;
  expect([
    classOf(false, 1280, 720),
    classOf(false, 719, 1280),
    classOf(false, 0, 0),
    classOf(true, 0, 0),
  ]).toEqual(['tablet', 'phone', 'unknown', 'tv']);
});
