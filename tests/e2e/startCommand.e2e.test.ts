import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test('Ctrl+C closes the databases, however often it arrives', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velmora-start-'));
  const args = ['host/start.mjs', '--no-open', '--port', '0', '--data', data];
  const app = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  const ended = once(app, 'exit');
  onTestFinished(async () => {
    app.kill('SIGKILL');
    await ended;
    rmSync(data, { recursive: true });
  });
  await once(app.stdout, 'data');
  const presses = setInterval(() => app.kill('SIGINT'), 1);
  const end = await ended;
  clearInterval(presses);
  expect(end).toEqual([0, null]);
  expect(readdirSync(data).sort()).toEqual(['host.lock', 'velmora.db']);
});
