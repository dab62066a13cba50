import { afterEach, expect, test } from 'vitest';
import type { PanelKind } from './panels';
import { type ProviderServer, type ProviderServerOptions, startProviderServer } from './startProviderServer';

let server: ProviderServer;
afterEach(() => server.close());

const start = async (options: ProviderServerOptions) => {
  server = await startProviderServer({ size: { channels: 4, movies: 4, series: 1 }, ...options });
};
const login = (password = 'blue kettle') => `username=anna&password=${encodeURIComponent(password)}`;
const streamOf = (path: string) => path.replace('LOGIN', 'anna/blue%20kettle');

async function ask(path: string, init?: RequestInit): Promise<string> {
  const reply = await fetch(server.origin + path, init);
  const isStream = reply.headers.get('content-type')?.startsWith('video/');
  if (isStream) await reply.body?.cancel();
  const body = isStream ? 'stream' : (await reply.text()).slice(0, 12);
  return `${reply.status} ${body}`.trim();
}

test.each<[PanelKind, Record<string, string>]>([
  [
    'old',
    {
      [`/player_api.php?${login('red')}`]: '200 {"user_info"',
      [`/player_api.php?${login()}&action=get_epg_batch`]: '200 {"user_info"',
      [`/get.php?${login('red')}&type=m3u`]: '404 <html><head>',
      [`/xmltv.php?${login('red')}`]: '401',
      '/live/anna/red/1001.ts': '401',
      '/live/LOGIN/1001.mp4': '405',
      '/live/LOGIN/77.ts': '406',
      '/movie/LOGIN/500001.mp4': '200',
      '/LOGIN/1001': '200 stream',
      '/LOGIN/1001.ts': '405',
    },
  ],
  [
    'new',
    {
      [`/player_api.php?${login('red')}`]: '404 <html><head>',
      [`/player_api.php?${login()}&action=get_epg_batch`]: '200 {"user_info"',
      [`/get.php?${login('red')}&type=m3u`]: '404 <html><head>',
      [`/xmltv.php?${login('red')}`]: '404 <html><head>',
      '/live/anna/red/1001.ts': '404 <html><head>',
      '/live/LOGIN/1001.mp4': '404 <html><head>',
      '/live/LOGIN/77.ts': '404 <html><head>',
      '/movie/LOGIN/500001.mp4': '404 <html><head>',
      '/LOGIN/1001.ts': '200 stream',
    },
  ],
])('the %s panel refuses in its own way', async (panel, answers) => {
  await start({ panel });
  const given = await Promise.all(
    Object.keys(answers).map(async (path) => [path, await ask(streamOf(path))] as const),
  );
  expect(Object.fromEntries(given)).toEqual(answers);
});

test.each<[PanelKind, string[]]>([
  ['old', ['200 {"user_info"', '401']],
  ['new', ['404 <html><head>', '200 stream']],
])('the %s panel has a way with accounts that have ended', async (panel, answers) => {
  await start({ panel });
  server.setAccountStatus('Expired');
  const paths = [`/player_api.php?${login()}&action=get_live_streams`, '/live/LOGIN/1001.ts'];
  expect(await Promise.all(paths.map((path) => ask(streamOf(path))))).toEqual(answers);
});

test('whoever asks for much at once, or without a rest, is shut out', async () => {
  await start({ panel: 'old', isGuarded: true });
  const question = `/player_api.php?${login()}`;
  const together = await Promise.all(Array.from({ length: 30 }, () => ask(question)));
  expect(together.filter((answer) => answer.startsWith('503')).length).toBeGreaterThan(10);
  for (let count = 0; count < 41; count += 1) await ask(question, { method: 'HEAD' });
  expect(server.firewall.isClosed).toBe(false);
  await expect.poll(() => ask(question), { interval: 1 }).toBe('403');
});

test('a channel in pieces has one viewer behind its redirect, and another one for each question before it', async () => {
  await start({ panel: 'new', account: { connectionLimit: 1, cutsOldest: true } });
  const address = `${server.origin}${streamOf('/live/LOGIN/1001.m3u8')}`;
  const first = await fetch(address);
  expect([first.status, new URL(first.url).hostname]).toEqual([200, 'localhost']);
  expect((await fetch(first.url)).status).toBe(200);
  expect((await fetch(address)).status).toBe(200);
  expect((await fetch(first.url)).status).toBe(404);
});
