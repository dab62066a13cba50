import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, readlinkSync, unlinkSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { BrowserPipe } from './BrowserPipe.mjs';

/** The window talks to its host alone, under all of its names: whatever else it asks for goes where nobody answers. */
export const NETWORK_SWITCHES = [
  '--proxy-server=http://0.0.0.0:0',
  '--proxy-bypass-list=velmora.localhost;*.velmora.localhost',
];

const SWITCHES = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  // These stop most of what the browser would ask its maker for, and the rest gets no answer.
  ...NETWORK_SWITCHES,
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-domain-reliability',
  '--disable-sync',
  '--no-pings',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // The browser would keep the media keys of a remote for itself.
  '--disable-features=HardwareMediaKeyHandling,IntensiveWakeUpThrottling',
  // A window is white until its page is drawn.
  '--force-dark-mode',
  '--remote-debugging-pipe',
];

/**
 * @typedef {object} AppWindow
 * @property {() => void} raise brings the window to the front
 * @property {() => void} close
 * @property {Promise<boolean>} closed whether it was a person who closed it, not a failure
 */

/** A page that fails so soon again would go on failing. */
const CRASH_PAUSE_MS = 60_000;

/** A television is watched from three metres: its picture counts as so many lines, however many dots it has. */
const TV_LINES = 540;

/**
 * Opens the address in a window of its own, without the browser's bars.
 * @param {object} options
 * @param {string} options.chromium
 * @param {() => string} options.newAddress
 * @param {string} options.profile the folder where the browser keeps its own data
 * @param {'tv' | 'phone'} options.device
 * @param {boolean} options.fullScreen
 * @returns {AppWindow}
 */
export function openWindow({ chromium, newAddress, profile, device, fullScreen }) {
  const opener = join(profile, 'open.html');
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  removeLockOfFormerName(join(profile, 'SingletonLock'));
  const isTvScreen = fullScreen && device === 'tv';
  const scaleFile = join(profile, 'tv-scale');

  const windowSize = isTvScreen
    ? `${(TV_LINES * 16) / 9},${TV_LINES}`
    : device === 'tv'
      ? '1280,720'
      : '400,800';

  /** @type {(byPerson: boolean) => void} */
  let tellClosed;
  /** @type {Promise<boolean>} */
  const closed = new Promise((resolve) => {
    tellClosed = resolve;
  });
  /** @type {import('node:child_process').ChildProcess} */
  let browser;
  /** @type {BrowserPipe} */
  let pipe;
  /** @type {string | null} */
  let scaleToRestartWith = null;

  /** @param {string} scale */
  function start(scale) {
    // The command line of a process is open to every user of the computer, and the address lets its reader in.
    writeFileSync(
      opener,
      `<!doctype html><html style="background:#000"><meta http-equiv="refresh" content="0;url=${newAddress()}">`,
      { mode: 0o600 },
    );
    browser = spawn(
      chromium,
      [
        ...SWITCHES,
        `--user-data-dir=${profile}`,
        `--window-size=${windowSize}`,
        // Chromium refuses to run its sandbox as root. The second one spares people its warning about that.
        ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
        // In HTML full screen the browser itself would take the Escape key.
        ...(fullScreen ? ['--kiosk'] : []),
        // Without a window manager nothing else would put the window there.
        ...(isTvScreen ? ['--window-position=0,0'] : []),
        ...(isTvScreen && scale ? [`--force-device-scale-factor=${scale}`] : []),
        `--app=${pathToFileURL(opener)}`,
      ],
      {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
        env: { ...process.env, GTK_THEME: 'Adwaita:dark' },
      },
    );
    pipe = new BrowserPipe(browser);
    reloadAfterCrash(pipe);
    if (isTvScreen) hideArrow(pipe);
    browser.on('error', () => tellClosed(false));
    browser.on('exit', (code) => {
      if (scaleToRestartWith === null) return tellClosed(code === 0);
      const next = scaleToRestartWith;
      scaleToRestartWith = null;
      start(next);
    });
    return pipe;
  }

  const knownScale = readScale(scaleFile);
  const firstPipe = start(knownScale);
  if (isTvScreen) {
    // Only the browser knows the screen, and it takes its scale only at the start: a new screen costs a second one.
    measureScreen(firstPipe).then((lines) => {
      const scale = String(lines / TV_LINES);
      if (scale === knownScale) return;
      writeFileSync(scaleFile, scale);
      scaleToRestartWith = scale;
      browser.kill();
    });
  }

  return {
    async raise() {
      const targetId = await pipe.findPage();
      if (targetId) await pipe.ask('Target.activateTarget', { targetId });
    },
    close() {
      scaleToRestartWith = null;
      browser.kill();
    },
    closed,
  };
}

/**
 * A browser that had no time to end well leaves its lock, which names the computer. Where that has another name since, the
 * next one shows no window, but asks whether the folder is in use elsewhere.
 * @param {string} lock a link to "COMPUTER-PROCESS"
 */
function removeLockOfFormerName(lock) {
  try {
    if (readlinkSync(lock).replace(/-\d+$/, '') !== hostname()) unlinkSync(lock);
  } catch {
    // There is none.
  }
}

/** @param {string} file */
function readScale(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

/**
 * @param {BrowserPipe} pipe
 * @returns {Promise<number>} the height in dots of the largest picture of 16:9 that the screen holds
 */
async function measureScreen(pipe) {
  const lines = 'Math.min(screen.height, (screen.width * 9) / 16)';
  const { value } = await waitForPage(pipe, `Math.round(${lines} * devicePixelRatio)`);
  return value;
}

/**
 * A page that has failed, mostly for want of memory, leaves people before one of the browser's own, which tells them little.
 * @param {BrowserPipe} pipe
 */
async function reloadAfterCrash(pipe) {
  let crashedAt = Number.NEGATIVE_INFINITY;
  pipe.on('Target.targetCrashed', async ({ targetId }) => {
    const isRepeated = Date.now() - crashedAt < CRASH_PAUSE_MS;
    crashedAt = Date.now();
    if (isRepeated) return;
    const { sessionId } = await pipe.ask('Target.attachToTarget', { targetId, flatten: true });
    await pipe.ask('Page.reload', {}, sessionId);
  });
  await pipe.ask('Target.setDiscoverTargets', { discover: true });
}

/**
 * The page hides the arrow, but the browser looks at that only when a mouse moves: in a page that is drawn, it is told
 * of one.
 * @param {BrowserPipe} pipe
 */
async function hideArrow(pipe) {
  const { sessionId } = await waitForPage(pipe, 'document.getElementById("root")?.childElementCount');
  const event = { type: 'mouseMoved', x: 0, y: 0 };
  await pipe.ask('Input.dispatchMouseEvent', event, sessionId);
}

/**
 * Looks at the page until the expression gives a number above 0.
 * @param {BrowserPipe} pipe
 * @param {string} expression
 * @returns {Promise<{ value: number, sessionId: string }>}
 */
async function waitForPage(pipe, expression) {
  for (;;) {
    // The browser answers before its window is there.
    const targetId = await pipe.findPage();
    const { sessionId } = targetId
      ? await pipe.ask('Target.attachToTarget', { targetId, flatten: true })
      : {};
    const { result } = sessionId ? await pipe.ask('Runtime.evaluate', { expression }, sessionId) : {};
    if (result?.value > 0) return { value: result.value, sessionId };
    if (sessionId) await pipe.ask('Target.detachFromTarget', { sessionId });
    await delay(100);
  }
}
