import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Firewall } from '../../tests/provider/Firewall';
import { createHttpClient } from './createHttpClient';
import { Pace } from './Pace';
import { startTestServer } from './startTestServer';

/** A server that has no answer left for whoever asks too often, and tells what it was asked. */
async function startProvider(firewall = new Firewall()) {
  const asked: string[] = [];
  const origin = await startTestServer((request, response) => {
    if (request.method === 'GET' && request.url?.startsWith('/player_api.php')) firewall.countAttack();
    if (firewall.isClosed) return void request.socket.destroy();
    asked.push(request.url ?? '');
    if (request.url === '/moved') response.writeHead(302, { Location: '/player_api.php' });
    response.end('{}');
  });
  return { origin, asked, firewall };
}

test('who asks a great deal at once is never locked out, what is awaited comes first, and nothing else waits', async () => {
  const { origin, asked, firewall } = await startProvider();
  const other = await startProvider();
  const { request } = createHttpClient(new Pace());
  const start = performance.now();
  const beforehand = Array.from({ length: 14 }, (_, index) =>
    request(`${origin}/${index % 2 ? 'moved' : 'player_api.php'}`, { turn: 'later' }),
  );
  await beforehand[0];
  await request(`${origin}/player_api.php?awaited`);
  await Promise.all([
    request(`${origin}/xmltv.php`),
    request(`${origin}/player_api.php`, { method: 'HEAD' }),
    request(`${other.origin.replace('127.0.0.1', 'localhost')}/player_api.php`),
  ]);
  expect(performance.now() - start).toBeLessThan(2500);
  expect(asked.indexOf('/player_api.php?awaited')).toBeLessThan(10);
  for (const { ok } of await Promise.all(beforehand)) expect(ok).toBe(true);
  expect(firewall.most).toBeLessThanOrEqual(20);
});

test('who no longer wants to know leaves the turn to others', async () => {
  const { origin, asked } = await startProvider();
  const { request } = createHttpClient(new Pace());
  const left = new AbortController();
  const ask = (name: string, signal?: AbortSignal) =>
    request(`${origin}/load.php?${name}`, { turn: 'later', signal });
  const first = Array.from({ length: 16 }, () => ask('first'));
  const passed = Array.from({ length: 8 }, () => ask('passed', left.signal));
  const inView = ask('in view');
  await Promise.all(first);
  left.abort(new Error('out of view'));
  for (const each of passed) await expect(each).rejects.toThrow('out of view');
  await inView;
  expect(asked).toEqual([...Array(16).fill('/load.php?first'), '/load.php?in%20view']);
});

test('two televisions that ask at the same moment, and then now and then, do not lock each other out', async () => {
  const { origin, asked, firewall } = await startProvider();
  const [first, second] = [createHttpClient(new Pace()), createHttpClient(new Pace())];
  const browse = ({ request }: typeof first, questions: number) =>
    Promise.all(
      Array.from({ length: questions }, () => request(`${origin}/player_api.php`, { turn: 'later' })),
    );
  const browsed = browse(first, 48);
  await browse(second, 16);
  for (const questions of [32, 49]) {
    await expect.poll(() => asked.length).toBe(questions);
    await wait(2000);
    await second.request(`${origin}/player_api.php`);
  }
  await browsed;
  expect(firewall.lockOuts).toBe(0);
});
