import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { openWindow } from './openWindow.mjs';

/** Notes how it was started, and shows its window only when it is asked for the second time. */
const BROWSER = String.raw`#!${process.execPath}
const fs = require('node:fs');
fs.appendFileSync(__dirname + '/starts', process.argv.slice(2).join(' ') + '\n');
const replies = fs.createWriteStream('', { fd: 4 });
const targets = [[], [{ type: 'page', targetId: 'p' }]];
const results = {
  'Target.getTargets': () => ({ targetInfos: targets.length > 1 ? targets.shift() : targets[0] }),
  'Target.attachToTarget': () => ({ sessionId: 's' }),
  'Runtime.evaluate': () => ({ result: { value: 1080 } }),
};
fs.createReadStream('', { fd: 3 }).on('data', (data) => {
  for (const message of String(data).split('\0').filter(Boolean)) {
    const { id, method } = JSON.parse(message);
    replies.write(JSON.stringify({ id, result: results[method]?.() ?? {} }) + '\0');
  }
});
`;

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-window-'));
  writeFileSync(join(folder, 'browser'), BROWSER, { mode: 0o755 });
  return () => rmSync(folder, { recursive: true, force: true });
});

test('a television gets the scale of its screen, from the second start on at once', async () => {
  const starts = () => readFileSync(join(folder, 'starts'), 'utf8').trim().split('\n');
  const scales = () => starts().map((start) => /scale-factor=(\S+)/.exec(start)?.[1]);
  const options = {
    chromium: join(folder, 'browser'),
    newAddress: () => 'http://velmora.localhost/open?word=s3cret',
    profile: join(folder, 'profile'),
    device: 'tv',
    fullScreen: true,
  } as const;
  const first = openWindow(options);
  await vi.waitFor(() => expect(scales()).toEqual([undefined, '2']), 5_000);
  first.close();
  await first.closed;

  const second = openWindow(options);
  await vi.waitFor(() => expect(scales()).toEqual([undefined, '2', '2']), 5_000);
  second.close();
  await second.closed;
  expect(starts().join()).not.toContain('s3cret');
});
