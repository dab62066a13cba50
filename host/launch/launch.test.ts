import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { beforeEach, expect, test } from 'vitest';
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
  expect(await claimFolder(data, request, answer)).toBeNull();
  expect(await claimFolder(data, request, answer)).toBe('http://the-first');
  expect(await claimFolder(join(folder, 'other'), request, answer)).toBeNull();
  expect(asked).toEqual([request]);
});

test('a crashed host is no obstacle to the next start', async () => {
  const module = JSON.stringify(new URL('./claimFolder.mjs', import.meta.url).href);
  const script = `
    const { claimFolder } = await import(${module});
    await claimFolder(${JSON.stringify(folder)}, {}, async () => 'alive');
    console.log('claimed');
    setInterval(() => {}, 1000);`;
  const host = spawn(process.execPath, ['--input-type=module', '-e', script]);
  await once(host.stdout, 'data');
  const ask = () => claimFolder(folder, { link: null, open: true }, async () => 'new');
  expect(await ask()).toBe('alive');
  host.kill('SIGKILL');
  await once(host, 'exit');
  expect(await ask()).toBeNull();
});
