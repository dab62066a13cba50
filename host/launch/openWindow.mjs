import { spawn } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { BrowserPipe } from './BrowserPipe.mjs';
import { prepareProfile } from './profileFolder.mjs';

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
];

/**
 * @typedef {object} AppWindow
 * @property {() => void} raise brings the window to the front
 * @property {() => void} close
 * @property {Promise<End>} closed
 */

/**
 * "closed" by a person or by us; "failed" while it was open, or by a crash at its start; "unopened" for want of a browser
 * that can.
 * @typedef {'closed' | 'failed' | 'unopened'} End
 */

/** Only a weak computer needs longer for its first start, and goes on with it. */
const OPENING_MS = 15_000;

/** A page that fails so soon again would go on failing. */
const CRASH_PAUSE_MS = 60_000;

/** A television is watched from three metres: its picture counts as so many lines, however many dots it has. */
const TV_LINES = 540;

/**
 * Opens the address in a window of its own, without the browser's bars.
 * @param {object} options
 * @param {string} options.chromium
 * @param {import('./RunningHost.ts').RunningHost['newAddress']} options.newAddress
 * @param {string} options.profile the folder where the browser keeps its own data
 * @param {'tv' | 'phone'} options.device
 * @param {boolean} options.fullScreen
 * @param {() => void} options.onUnopened called once, when no page of the app is there in time or none will come
 * @returns {AppWindow}
 */
export function openWindow({ chromium, newAddress, profile, device, fullScreen, onUnopened }) {
  const opener = join(profile, 'open.html');
  const isTvScreen = fullScreen && device === 'tv';
  const scaleFile = join(profile, 'tv-scale');

  const windowSize = isTvScreen
    ? `${(TV_LINES * 16) / 9},${TV_LINES}`
    : device === 'tv'
      ? '1280,720'
      : '400,800';

  /** @type {(end: End) => void} */
  let tellClosed;
  /** @type {Promise<End>} */
  const closed = new Promise((resolve) => {
    tellClosed = resolve;
  });
  /** @type {import('node:child_process').ChildProcess | undefined} */
  let browser;
  /** @type {BrowserPipe | null} */
  let pipe = null;
  /** @type {string | null} */
  let scaleToRestartWith = null;
  let isClosing = false;
  let isToldOf = false;

  function tellUnopened() {
    if (!isToldOf) onUnopened();
    isToldOf = true;
  }

  /**
   * @param {string} address
   * @param {string} scale
   * @param {boolean} withPipe
   */
  function startBrowser(address, scale, withPipe) {
    prepareProfile(profile);
    // The command line of a process is open to every user of the computer, and the address lets its reader in.
    writeFileSync(
      opener,
      `<!doctype html><html style="background:#000"><meta http-equiv="refresh" content="0;url=${address}">`,
      { mode: 0o600 },
    );
    return spawn(
      chromium,
      [
        ...SWITCHES,
        ...(withPipe ? ['--remote-debugging-pipe'] : []),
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
        stdio: ['ignore', 'ignore', 'ignore', ...(withPipe ? /** @type {const} */ (['pipe', 'pipe']) : [])],
        env: { ...process.env, GTK_THEME: 'Adwaita:dark' },
      },
    );
  }

  /**
   * @param {string} scale
   * @param {boolean} [withPipe] without it, the window has what its browser does by itself
   */
  function start(scale, withPipe = true) {
    let isOpen = false;
    const patience = setTimeout(tellUnopened, OPENING_MS);
    const address = newAddress(() => {
      isOpen = true;
      clearTimeout(patience);
    });
    function giveUp() {
      clearTimeout(patience);
      tellUnopened();
      tellClosed('unopened');
    }

    try {
      browser = startBrowser(address, scale, withPipe);
    } catch {
      // The disk is full, or the folder is not ours.
      return giveUp();
    }
    pipe = withPipe ? new BrowserPipe(browser) : null;
    if (pipe) {
      reloadAfterCrash(pipe);
      if (isTvScreen) hideArrow(pipe);
    }
    browser.on('error', giveUp);
    browser.on('exit', (code, signal) => {
      clearTimeout(patience);
      if (isClosing) return tellClosed('closed');
      if (scaleToRestartWith !== null) {
        const next = scaleToRestartWith;
        scaleToRestartWith = null;
        return start(next);
      }
      // Some packages of browsers close the pipe on its way, and the browser ends, as if a person had closed it.
      if (pipe && !pipe.hasAnswered && !signal) return start(scale, false);
      if (!pipe && !isOpen) return giveUp();
      tellClosed(code === 0 ? 'closed' : 'failed');
    });
  }

  const knownScale = readScale(scaleFile);
  start(knownScale);
  if (isTvScreen && pipe) {
    // Only the browser knows the screen, and it takes its scale only at the start: a new screen costs a second one.
    measureScreen(pipe).then((lines) => {
      const scale = String(lines / TV_LINES);
      if (scale === knownScale) return;
      writeFileSync(scaleFile, scale);
      scaleToRestartWith = scale;
      browser?.kill();
    });
  }

  return {
    async raise() {
      const targetId = await pipe?.findPage();
      if (targetId) await pipe?.ask('Target.activateTarget', { targetId });
    },
    close() {
      isClosing = true;
      browser?.kill();
    },
    closed,
  };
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
 * The page hides the arrow, but the browser looks at that only when a mouse moves: it is told of one as soon as a page is
 * drawn, and again whenever that is loaded anew.
 * @param {BrowserPipe} pipe
 */
async function hideArrow(pipe) {
  async function moveMouse() {
    const { sessionId } = await waitForPage(pipe, 'document.getElementById("root")?.childElementCount');
    await pipe.ask('Input.dispatchMouseEvent', { type: 'mouseMoved', x: 0, y: 0 }, sessionId);
    return sessionId;
  }
  const sessionId = await moveMouse();
  pipe.on('Page.loadEventFired', moveMouse);
  await pipe.ask('Page.enable', {}, sessionId);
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
