import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { findChromium } from '../findChromium.mjs';
import { startServer } from '../server/startServer';
import { type End, openWindow } from './openWindow.mjs';
import { prepareProfile, profileFolder } from './profileFolder.mjs';

/** Notes how it was started, and shows its window only when it is asked for the second time. */
const BROWSER = String.raw`#!${process.execPath}
const fs = require('node:fs');
fs.appendFileSync(__dirname + '/starts', process.argv.slice(2).join(' ') + '\n');
const replies = fs.createWriteStream('', { fd: 4 });
const [width, height] = fs.readFileSync(__dirname + '/screen', 'utf8').split('x').map(Number);
const document = { getElementById: () => ({ childElementCount: 1 }) };
const page = { screen: { width, height }, devicePixelRatio: 1, document };
const evaluate = (expression) => new Function(...Object.keys(page), 'return ' + expression)(...Object.values(page));
const targets = [[], [{ type: 'page', targetId: 'p' }]];
const results = {
  'Target.getTargets': () => ({ targetInfos: targets.length > 1 ? targets.shift() : targets[0] }),
  'Target.attachToTarget': () => ({ sessionId: 's' }),
  'Runtime.evaluate': ({ expression }) => ({ result: { value: evaluate(expression) } }),
  'Target.setDiscoverTargets'() {
    if (fs.existsSync(__dirname + '/crashes')) crash();
    if (!fs.existsSync(__dirname + '/closes')) return;
    send({ method: 'Target.targetCreated', params: { targetInfo: { type: 'page', targetId: 'p' } } });
    send({ method: 'Target.targetDestroyed', params: { targetId: 'p' } });
  },
  'Browser.close': () => process.exit(),
  'Input.dispatchMouseEvent': () => fs.appendFileSync(__dirname + '/moves', 'x'),
  // Its page is loaded anew by itself, as after an update.
  'Emulation.setDeviceMetricsOverride': (size) => fs.writeFileSync(__dirname + '/size', JSON.stringify(size)),
  'Page.enable': () => void send({ method: 'Page.loadEventFired' }),
  'Page.reload'() {
    fs.appendFileSync(__dirname + '/reloads', 'x');
    crash();
  },
};
const send = (message) => replies.write(JSON.stringify(message) + '\0');
const crash = () => send({ method: 'Target.targetCrashed', params: { targetId: 'p' } });
fs.createReadStream('', { fd: 3 }).on('data', (data) => {
  for (const message of String(data).split('\0').filter(Boolean)) {
    const { id, method, params } = JSON.parse(message);
    send({ id, result: results[method]?.(params) ?? {} });
  }
});
`;

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-window-'));
  writeFileSync(join(folder, 'browser'), BROWSER, { mode: 0o755 });
  // A browser's helpers outlive it for a moment, and still write.
  return () => vi.waitFor(() => rmSync(folder, { recursive: true, force: true }));
});

type WindowOptions = Parameters<typeof openWindow>[0];

const openStandIn = (options: Partial<WindowOptions> = {}) =>
  openWindow({
    chromium: join(folder, 'browser'),
    newAddress: () => 'http://velmora.localhost/open',
    profile: join(folder, 'profile'),
    device: 'tv',
    fullScreen: false,
    onUnopened() {},
    ...options,
  });

test.each([
  ['1920x1080', '2'],
  // As high as the screen, the picture would be wider than it.
  ['1440x1080', '1.5'],
])('a television of %s gets its scale, from the second start on at once', async (screen, scale) => {
  writeFileSync(join(folder, 'screen'), screen);
  for (const [name, value] of Object.entries({ DISPLAY: ':0', WAYLAND_DISPLAY: 'wayland-0' }))
    vi.stubEnv(name, value);
  onTestFinished(() => void vi.unstubAllEnvs());
  const starts = () => readFileSync(join(folder, 'starts'), 'utf8').trim().split('\n');
  const scales = () => starts().map((start) => /scale-factor=(\S+)/.exec(start)?.[1]);
  const options = {
    chromium: join(folder, 'browser'),
    newAddress: () => 'http://velmora.localhost/open?word=s3cret',
    profile: join(folder, 'profile'),
    device: 'tv',
    fullScreen: true,
    onUnopened() {},
  } as const;
  const first = openWindow(options);
  await vi.waitFor(() => expect(scales()).toEqual([undefined, scale]));
  first.close();
  await first.closed;

  rmSync(join(folder, 'moves'), { force: true });
  const second = openWindow(options);
  await vi.waitFor(() => expect(scales()).toEqual([undefined, scale, scale]));
  expect(starts().filter((start) => start.includes('--ozone-platform=x11'))).toEqual(starts());
  // The arrow lies on the picture until the browser hears of a mouse, in each page anew.
  await vi.waitFor(() => expect(readFileSync(join(folder, 'moves'), 'utf8')).toBe('xx'));
  second.close();
  await second.closed;
  expect(starts().join()).not.toContain('s3cret');
  const keepsMediaKeys = !/disable-features=\S*HardwareMediaKeyHandling/.test(starts().join());
  expect(keepsMediaKeys, 'only on Linux the page hears of them all the same').toBe(
    process.platform === 'linux',
  );
});

test.each([
  ['there is no X', { DISPLAY: undefined }],
  [
    'the desktop keeps its screen on for nothing else',
    { DISPLAY: ':0', XDG_CURRENT_DESKTOP: 'labwc:wlroots' },
  ],
])('drawn by Wayland where %s, a television has the same scale at each start', async (_name, environment) => {
  writeFileSync(join(folder, 'screen'), '1920x1200');
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0');
  onTestFinished(() => void vi.unstubAllEnvs());
  for (let start = 0; start < 2; start += 1) {
    const window = openStandIn({ fullScreen: true });
    const size = await vi.waitFor(() => JSON.parse(readFileSync(join(folder, 'size'), 'utf8')));
    expect(size).toMatchObject({ width: 960, height: 600, screenWidth: 960, deviceScaleFactor: 2, scale: 2 });
    rmSync(join(folder, 'size'));
    window.close();
    await window.closed;
  }
  const starts = readFileSync(join(folder, 'starts'), 'utf8').trim().split('\n');
  expect(starts).toHaveLength(2);
  expect(starts.join()).toMatch(/ozone-platform=wayland/);
  expect(starts.join()).not.toMatch(/scale-factor/);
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
  const window = openStandIn({ profile });
  expect(readdirSync(profile).filter((name) => name.startsWith('Singleton'))).toEqual(left);
  window.close();
  await window.closed;
});

test('a page that fails is loaded anew, but not for ever', async () => {
  writeFileSync(join(folder, 'screen'), '1280x720');
  writeFileSync(join(folder, 'crashes'), '');
  const window = openStandIn();
  const reloads = () => readFileSync(join(folder, 'reloads'), 'utf8');
  await vi.waitFor(() => expect(reloads()).toBe('x'));
  // What came of the second failure has reached the browser before this.
  await window.raise();
  expect(reloads()).toBe('x');
  window.close();
  await window.closed;
});

test('a browser that lives on without its window, as on a Mac, ends with it', async () => {
  writeFileSync(join(folder, 'screen'), '1280x720');
  writeFileSync(join(folder, 'closes'), '');
  const window = openStandIn();
  onTestFinished(window.close);
  expect(await window.closed).toBe('closed');
});

/** Two starts of a real browser take two seconds, and on a busy machine half a minute. */
const BROWSER_START_MS = 100_000;

/**
 * The real browser in the limits of a snap: hidden folders and whatever lies outside of the home are closed to it, and it
 * inherits nothing.
 */
const snap = (home: string, inherited: string) => `#!/bin/sh
for argument; do
  case $argument in
    --user-data-dir=*) path=\${argument#--user-data-dir=} ;;
    --app=file://*) path=\${argument#--app=file://} ;;
    *) continue ;;
  esac
  case $path in
    *..* | ${home}/.*) exit 21 ;;
    ${home}/*) ;;
    *) exit 21 ;;
  esac
done
exec ${findChromium()} --headless "$@" ${inherited}
`;

test.each([
  ['closed', '3>&- 4>&-'],
  // The browser then ends as if a person had closed its window.
  ['led into nothing', '3</dev/null 4>/dev/null'],
])(
  'a snap shows the app, though it may write to few folders and its pipe is %s',
  async (_name, inherited) => {
    const home = join(folder, 'home');
    const chromium = join(folder, 'snap/bin/chromium');
    mkdirSync(dirname(chromium), { recursive: true });
    writeFileSync(chromium, snap(home, inherited), { mode: 0o755 });
    writeFileSync(join(folder, 'index.html'), '<img src="/shown">');
    const shown = vi.fn();
    const server = await startServer({
      port: 0,
      pageDirectory: () => folder,
      routes: { '/shown': async (_request, response) => void shown(response.end()) },
      onPage() {},
    });
    const profile = profileFolder(chromium, join(home, '.local/share/velmora'), home);
    let starts = 0;
    const window = openWindow({
      chromium,
      newAddress(onUse) {
        starts += 1;
        // The first browser may show the page, too, before it ends.
        shown.mockClear();
        return server.newOpeningAddress(onUse);
      },
      profile,
      device: 'tv',
      fullScreen: true,
      onUnopened() {},
    });
    await vi.waitFor(() => expect([starts, shown.mock.calls.length]).toEqual([2, 1]), BROWSER_START_MS);
    expect(statSync(profile).mode & 0o777).toBe(0o700);
    window.close();
    expect(await window.closed).toBe('closed');
    await server.close();
  },
  BROWSER_START_MS * 1.2,
);

/** What it says is heard before it goes on. */
const TALK = String.raw`printf '{"method":"Target.targetCrashed","params":{}}\0' >&4; grep -qzm1 attach <&3`;

test.each<[string, script: string | null, showsApp: boolean, end: End, isTold: boolean]>([
  ['ends at once, as if it were closed', 'exit 0', false, 'unopened', true],
  ['ends at once with an error', 'exit 1', false, 'unopened', true],
  ['cannot be started', null, false, 'unopened', true],
  ['is closed', `${TALK}; exit 0`, true, 'closed', false],
  ['is closed before the app is there', `${TALK}; exit 0`, false, 'closed', false],
  ['is closed, and took no commands', 'exit 0', true, 'closed', false],
  ['fails', `${TALK}; exit 1`, true, 'failed', false],
  ['fails, and took no commands', 'exit 1', true, 'failed', false],
  ['crashes at its start', 'kill -9 $$', false, 'failed', false],
])('a browser that %s', async (_name, script, showsApp, end, isTold) => {
  if (script) writeFileSync(join(folder, 'browser'), `#!/bin/sh\n${script}\n`);
  else rmSync(join(folder, 'browser'));
  const onUnopened = vi.fn();
  const { closed } = openWindow({
    chromium: join(folder, 'browser'),
    newAddress(onUse) {
      if (showsApp) queueMicrotask(() => onUse?.());
      return 'http://velmora.localhost/open';
    },
    profile: join(folder, 'profile'),
    device: 'tv',
    fullScreen: false,
    onUnopened,
  });
  expect([await closed, onUnopened.mock.calls.length]).toEqual([end, isTold ? 1 : 0]);
});

test('a window that takes its time is told of once, and goes on', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  writeFileSync(join(folder, 'browser'), '#!/bin/sh\nexec sleep 60\n');
  const onUnopened = vi.fn();
  let show = () => {};
  const window = openWindow({
    chromium: join(folder, 'browser'),
    newAddress(onUse = () => {}) {
      show = onUse;
      return 'http://velmora.localhost/open';
    },
    profile: join(folder, 'profile'),
    device: 'tv',
    fullScreen: false,
    onUnopened,
  });
  vi.advanceTimersByTime(14_000);
  expect(onUnopened).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(onUnopened).toHaveBeenCalledTimes(1);
  show();
  window.close();
  expect(await window.closed).toBe('closed');
  expect(onUnopened).toHaveBeenCalledTimes(1);
});

test.runIf(process.platform === 'linux')(
  'a browser that outlived its host makes way for the next',
  async () => {
    const profile = join(folder, 'profile');
    const former = spawn(process.execPath, [
      '-e',
      'setInterval(() => {}, 1000)',
      '--',
      `--user-data-dir=${profile}`,
    ]);
    const ended = once(former, 'exit');
    await once(former, 'spawn');
    mkdirSync(profile);
    symlinkSync(`${hostname()}-${former.pid}`, join(profile, 'SingletonLock'));
    prepareProfile(profile);
    expect(await ended).toEqual([null, 'SIGKILL']);
  },
);
