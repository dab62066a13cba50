import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';

/** @param script runs in the app's own process before it starts */
async function startCommand(script = '') {
  const data = mkdtempSync(join(tmpdir(), 'velmora-start-'));
  const args = ['host/start.mjs', '--no-open', '--port', '0', '--data', data];
  const app = spawn(process.execPath, ['--import', `data:text/javascript;base64,${btoa(script)}`, ...args], {
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const ended = once(app, 'exit');
  const complaints = text(app.stderr);
  onTestFinished(async () => {
    app.kill('SIGKILL');
    await ended;
    rmSync(data, { recursive: true });
  });
  const [greeting] = await once(app.stdout, 'data');
  return { app, data, ended, complaints, port: /:(\d+)/.exec(String(greeting))![1] };
}

test('Ctrl+C closes the databases, however often it arrives', async () => {
  const { app, data, ended, complaints } = await startCommand();
  const presses = setInterval(() => app.kill('SIGINT'), 1);
  const end = await ended;
  clearInterval(presses);
  expect([end, await complaints]).toEqual([[0, null], '']);
  expect(readdirSync(data).sort()).toEqual(['host.lock', 'velmora.db']);
});

test('an error that nobody waits for ends the app only while it closes', async () => {
  const { app, ended, complaints, port } = await startCommand(`
    const fail = () => { throw new Error('No answer from http://tv.test/live/anna/secret/7.ts') };
    process.on('SIGUSR2', () => { Promise.resolve().then(fail); setImmediate(fail) });
    process.on('SIGINT', () => setImmediate(fail));`);
  app.kill('SIGUSR2');
  await once(app.stderr, 'data');
  expect(await (await fetch(`http://127.0.0.1:${port}`)).text()).toContain('npm start');
  app.kill('SIGINT');
  expect(await ended).toEqual([1, null]);
  expect((await complaints).match(/No answer from .*/g)).toEqual(Array(3).fill('No answer from …'));
});
