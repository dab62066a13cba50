import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, chownSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { promisify } from 'node:util';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { claimFolder } from './claimFolder.mjs';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-launch-'));
  return () => rmSync(folder, { recursive: true });
});

test('bad input ends with one clear line', async () => {
  const file = join(folder, 'file');
  writeFileSync(file, '');
  const cases: [args: string[], message: RegExp][] = [
    [['--colour', 'red'], /^Unknown option '--colour'\. .*--help/],
    [['--port', '80x'], /^--port takes a number.*"80x"/],
    [['--port'], /--port/],
    [['--device', 'radio'], /^--device takes tv or phone/],
    [['--language', 'not a code'], /^--language/],
    [['--language', 'german'], /^--language/],
    [['somewhere'], /"somewhere"/],
    [['--data', file], /^The data folder .*file cannot be written to/],
    [['--data', join(file, 'below')], /^The data folder .*below cannot be written to/],
  ];
  await Promise.all(
    cases.map(async ([args, message]) => {
      const start = promisify(execFile)(process.execPath, ['host/start.mjs', ...args]);
      const { code, stderr } = await start.catch((error) => error);
      expect([args, code, stderr.trimEnd().split('\n')]).toEqual([args, 1, [expect.stringMatching(message)]]);
    }),
  );
});

test('a second start on the same data hands its link to the first one', async () => {
  // Longer than the path of a socket may be.
  const data = join(folder, 'a'.repeat(80), 'b'.repeat(80));
  const asked: unknown[] = [];
  const answer = async (request: unknown) => {
    asked.push(request);
    return 'http://the-first';
  };
  const request = { link: 'velmora://ü', open: true };
  expect(await claimFolder(data, request, answer)).toHaveProperty('leave');
  expect(await claimFolder(data, request, answer)).toEqual({ answer: 'http://the-first' });
  expect(await claimFolder(join(folder, 'other'), request, answer)).toHaveProperty('leave');
  expect(asked).toEqual([request]);
});

/** A process that says whether it holds the folder, and then lives on. */
function startClaim() {
  const module = JSON.stringify(new URL('./claimFolder.mjs', import.meta.url).href);
  const script = `
    const { claimFolder } = await import(${module});
    const claim = await claimFolder(${JSON.stringify(folder)}, {}, async () => 'alive');
    console.log('answer' in claim ? 'answered' : 'holds');
    setInterval(() => {}, 1000);`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script]);
  onTestFinished(() => void child.kill('SIGKILL'));
  return { child, said: once(child.stdout, 'data').then(([text]) => String(text).trim()) };
}

test('a crashed host is no obstacle to the next start, and of many starts at once one takes its place', async () => {
  const first = startClaim();
  expect(await first.said).toBe('holds');
  first.child.kill('SIGKILL');
  await once(first.child, 'exit');
  const said = await Promise.all(Array.from({ length: 8 }, () => startClaim().said));
  expect(said.sort()).toEqual([...Array(7).fill('answered'), 'holds']);
});

test('a start waits for one that is ending', async () => {
  const first = await claimFolder(folder, { link: null, open: true }, async () => 'first');
  if ('leave' in first) first.leave();
  const next = startClaim();
  // This process still holds the folder: nobody answers, and nobody else may have it.
  await expect(Promise.race([next.said, delay(500, 'waits')])).resolves.toBe('waits');
});

test('the folder is left to its owner alone, and one that holds other things is refused', async () => {
  chmodSync(folder, 0o755);
  const claim = () => claimFolder(folder, { link: null, open: true }, async () => null);
  writeFileSync(join(folder, 'holiday.jpg'), '');
  await expect(claim()).rejects.toThrow(/holds other things/);
  expect(statSync(folder).mode & 0o777).toBe(0o755);
  rmSync(join(folder, 'holiday.jpg'));
  // It may be there before the first start.
  writeFileSync(join(folder, 'google-client.json'), '');
  expect(await claim()).toHaveProperty('leave');
  expect(statSync(folder).mode & 0o777).toBe(0o700);
  expect(statSync(join(folder, 'host.sock')).mode & 0o077).toBe(0);
});

test.runIf(process.getuid?.() === 0)('a folder or settings of another user are refused', async () => {
  const settings = join(folder, 'velmora.db');
  writeFileSync(settings, '');
  for (const path of [settings, folder]) {
    chownSync(path, 65_534, 65_534);
    await expect(claimFolder(folder, { link: null, open: true }, async () => null)).rejects.toThrow(
      /belongs to another user/,
    );
    chownSync(path, 0, 0);
  }
});
