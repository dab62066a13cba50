import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { openWindow } from './openWindow.mjs';

/** Notes how it was started, and shows its window only when it is asked for the second time. */
const BROWSER = String.raw`#!${process.execPath}
const fs = require('node:fs');
fs.appendFileSync(__dirname + '/starts', process.argv.slice(2).join(' ') + '\n');
const replies = fs.createWriteStream('', { fd: 4 });
const [width, height] = fs.readFileSync(__dirname + '/screen', 'utf8').split('x');
const document = { getElementById: () => ({ childElementCount: 1 }) };
const page = { screen: { width, height }, devicePixelRatio: 1, document };
const evaluate = (expression) => new Function(...Object.keys(page), 'return ' + expression)(...Object.values(page));
const targets = [[], [{ type: 'page', targetId: 'p' }]];
const results = {
  'Target.getTargets': () => ({ targetInfos: targets.length > 1 ? targets.shift() : targets[0] }),
  'Target.attachToTarget': () => ({ sessionId: 's' }),
  'Runtime.evaluate': ({ expression }) => ({ result: { value: evaluate(expression) } }),
  'Target.setDiscoverTargets': () => void (fs.existsSync(__dirname + '/crashes') && crash()),
  'Page.reload'() {
    fs.appendFileSync(__dirname + '/reloads', 'x');
    crash();
  },
};
const crash = () =>
  replies.write(JSON.stringify({ method: 'Target.targetCrashed', params: { targetId: 'p' } }) + '\0');
fs.createReadStream('', { fd: 3 }).on('data', (data) => {
  for (const message of String(data).split('\0').filter(Boolean)) {
    const { id, method, params } = JSON.parse(message);
    replies.write(JSON.stringify({ id, result: results[method]?.(params) ?? {} }) + '\0');
  }
});
`;

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-window-'));
  writeFileSync(join(folder, 'browser'), BROWSER, { mode: 0o755 });
  return () => rmSync(folder, { recursive: true, force: true });
});

test.each([
  ['1920x1080', '2'],
  // As high as the screen, the picture would be wider than it.
  ['1440x1080', '1.5'],
])('a television of %s gets its scale, from the second start on at once', async (screen, scale) => {
  writeFileSync(join(folder, 'screen'), screen);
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
  await vi.waitFor(() => expect(scales()).toEqual([undefined, scale]), 5_000);
  first.close();
  await first.closed;

  const second = openWindow(options);
  await vi.waitFor(() => expect(scales()).toEqual([undefined, scale, scale]), 5_000);
  second.close();
  await second.closed;
  expect(starts().join()).not.toContain('s3cret');
});

// Chromium asks about the lock of another computer in a dialog that no remote reaches.
test.each([
  ['another', `former-${hostname()}-1234`, []],
  ['the same', `${hostname()}-1234`, ['SingletonLock']],
])('the lock of a browser that was killed while the computer had %s name', async (_name, owner, left) => {
  const profile = join(folder, 'profile');
  mkdirSync(profile);
  symlinkSync(owner, join(profile, 'SingletonLock'));
  writeFileSync(join(folder, 'screen'), '1280x720');
  const window = openWindow({
    chromium: join(folder, 'browser'),
    newAddress: () => 'http://velmora.localhost/open',
    profile,
    device: 'tv',
    fullScreen: false,
  });
  expect(readdirSync(profile).filter((name) => name.startsWith('Singleton'))).toEqual(left);
  window.close();
  await window.closed;
});

test('a page that fails is loaded anew, but not for ever', async () => {
  writeFileSync(join(folder, 'screen'), '1280x720');
  writeFileSync(join(folder, 'crashes'), '');
  const window = openWindow({
    chromium: join(folder, 'browser'),
    newAddress: () => 'http://velmora.localhost/open',
    profile: join(folder, 'profile'),
    device: 'tv',
    fullScreen: false,
  });
  const reloads = () => readFileSync(join(folder, 'reloads'), 'utf8');
  await vi.waitFor(() => expect(reloads()).toBe('x'), 5_000);
  // What came of the second failure has reached the browser before this.
  await window.raise();
  expect(reloads()).toBe('x');
  window.close();
  await window.closed;
});
