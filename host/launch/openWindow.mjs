import { spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const SWITCHES = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // The browser would keep the media keys of a remote for itself.
  '--disable-features=HardwareMediaKeyHandling,IntensiveWakeUpThrottling,Translate',
  '--remote-debugging-pipe',
];

/**
 * @typedef {object} AppWindow
 * @property {() => void} raise brings the window to the front
 * @property {() => void} close
 * @property {Promise<boolean>} closed whether it was a person who closed it, not a failure
 */

/**
 * Opens the address in a window of its own, without the browser's bars.
 * @param {object} options
 * @param {string} options.chromium
 * @param {string} options.address
 * @param {string} options.profile the folder where the browser keeps its own data
 * @param {'tv' | 'phone'} options.device
 * @param {boolean} options.fullScreen
 * @returns {AppWindow}
 */
export function openWindow({ chromium, address, profile, device, fullScreen }) {
  // The command line of a process is open to every user of the computer, and the address holds the secret.
  const opener = join(profile, 'open.html');
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  writeFileSync(opener, `<meta http-equiv="refresh" content="0;url=${address}">`, { mode: 0o600 });
  const browser = spawn(
    chromium,
    [
      ...SWITCHES,
      `--user-data-dir=${profile}`,
      `--window-size=${device === 'tv' ? '1280,720' : '400,800'}`,
      // Chromium refuses to run its sandbox as root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      // In HTML full screen the browser itself would take the Escape key.
      ...(fullScreen ? ['--kiosk'] : []),
      `--app=${pathToFileURL(opener)}`,
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const commands = /** @type {import('node:stream').Writable} */ (browser.stdio[3]);
  const replies = /** @type {import('node:stream').Readable} */ (browser.stdio[4]);
  commands.on('error', () => {});
  replies.on('error', () => {});

  /** @param {string} method @param {object} [params] */
  const send = (method, params) => commands.write(`${JSON.stringify({ id: 1, method, params })}\0`);
  let unread = '';
  replies.setEncoding('utf8').on('data', (text) => {
    const messages = (unread + text).split('\0');
    unread = messages.pop() ?? '';
    for (const message of messages) {
      /** @type {{ type: string, targetId: string }[]} */
      const targets = JSON.parse(message).result?.targetInfos ?? [];
      const page = targets.find((target) => target.type === 'page');
      if (page) send('Target.activateTarget', { targetId: page.targetId });
    }
  });

  return {
    raise: () => send('Target.getTargets'),
    close: () => browser.kill(),
    closed: new Promise((resolve) => {
      browser.on('error', () => resolve(false));
      browser.on('exit', (code) => resolve(code === 0));
    }),
  };
}
