import { spawn } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { BrowserPipe } from './BrowserPipe.mjs';
import {
  endWithWindow,
  enlargePage,
  hideArrow,
  measureScreen,
  reloadAfterCrash,
  TV_LINES,
} from './pageInWindow.mjs';
import { prepareProfile } from './profileFolder.mjs';

/** The window talks to its host alone, under all of its names: whatever else it asks for goes where nobody answers. */
export const NETWORK_SWITCHES = [
  '--proxy-server=http://0.0.0.0:0',
  '--proxy-bypass-list=velmora.localhost;*.velmora.localhost',
];

/**
 * By this the browser would keep the media keys of a remote for itself. On Linux it leaves them to the page, and hears of
 * those that the desktop has taken.
 */
const MEDIA_KEYS = process.platform === 'linux' ? [] : ['HardwareMediaKeyHandling'];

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
  `--disable-features=${['IntensiveWakeUpThrottling', ...MEDIA_KEYS].join()}`,
  // A window is white until its page is drawn.
  '--force-dark-mode',
  // On Windows, Chrome and Edge may start themselves anew, out of our hands: in an administrator's terminal, or where
  // the terminal has a compatibility setting.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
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
  const display = isTvScreen && process.platform === 'linux' ? findDisplay(process.env) : null;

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
        // In HTML full screen the browser itself would take the Escape key. Without the second one, Edge may load the page
        // anew when nobody has pressed a key for five minutes.
        ...(fullScreen ? ['--kiosk', '--edge-kiosk-type=fullscreen'] : []),
        // Without a window manager nothing else would put the window there.
        ...(isTvScreen ? ['--window-position=0,0'] : []),
        ...(display ? [`--ozone-platform=${display}`] : []),
        ...(isTvScreen && display !== 'wayland' && scale ? [`--force-device-scale-factor=${scale}`] : []),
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
      endWithWindow(pipe);
      reloadAfterCrash(pipe);
      if (isTvScreen) hideArrow(pipe);
      if (display === 'wayland') enlargePage(pipe);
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
  if (isTvScreen && display !== 'wayland' && pipe) {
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

/**
 * A television is drawn by X where there is one: on Wayland each desktop makes of the browser's scale what it likes. But small
 * desktops keep the screen on during a film only for what is drawn by Wayland; the others are asked by D-Bus.
 * @param {NodeJS.ProcessEnv} environment
 * @returns {'x11' | 'wayland'}
 */
function findDisplay({ DISPLAY, WAYLAND_DISPLAY, XDG_CURRENT_DESKTOP = '', SWAYSOCK }) {
  const isSmall =
    Boolean(SWAYSOCK) || /wlroots|sway|labwc|wayfire|hyprland|river|niri/i.test(XDG_CURRENT_DESKTOP);
  return WAYLAND_DISPLAY && (isSmall || !DISPLAY) ? 'wayland' : 'x11';
}

/** @param {string} file */
function readScale(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
