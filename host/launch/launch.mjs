import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { RELEASE } from '../../release.mjs';
import { describeError } from '../describeError.mjs';
import { findChromium } from '../findChromium.mjs';
import { buildApp } from './buildApp.mjs';
import { claimFolder } from './claimFolder.mjs';
import { installBrowser } from './installBrowser.mjs';
import { installConverter } from './installConverter.mjs';
import { installPackages } from './installPackages.mjs';
import { LaunchError } from './LaunchError.mjs';
import { openWindow } from './openWindow.mjs';
import { profileFolder } from './profileFolder.mjs';
import { HELP, readOptions } from './readOptions.mjs';

const ROOT = resolve(import.meta.dirname, '../..');
const USUAL_PORT = 8417;
/** The next start waits three times as long. */
const LONGEST_END_MS = 5_000;
/** A window that fails so soon again would go on failing. */
const FAILURE_PAUSE_MS = 60_000;

/** @typedef {import('./readOptions.mjs').Options} Options */
/** @typedef {import('./RunningHost.ts').RunningHost} RunningHost */

/**
 * Sets up what is missing, starts the host and opens the app.
 * @param {string[]} args
 */
export async function launch(args) {
  // Whoever read it may have gone, with a terminal. To complain of that in the same way would never end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  try {
    const options = readOptions(args);
    if (options.help) console.log(HELP);
    else await start(options);
  } catch (error) {
    if (!(error instanceof LaunchError)) throw error;
    console.error(error.message);
    process.exit(1);
  }
}

/** @param {Options} options */
async function start(options) {
  /** @type {(app: App) => void} */
  let tellStarts = () => {};
  /** @type {Promise<App>} */
  const running = new Promise((resolve) => {
    tellStarts = resolve;
  });
  const claim = await claimFolder(
    options.data,
    { link: options.link, open: options.open },
    async (request) => {
      const app = await running;
      if (request.link) app.host.openLink(request.link);
      if (request.open) app.showWindow();
      return app.host.newAddress();
    },
  );
  if ('answer' in claim) {
    console.log(`Velmora is already running at ${claim.answer}`);
    return;
  }
  installPackages(ROOT);
  installConverter();
  if (options.open && hasDisplay()) installBrowser();
  await buildApp(ROOT);
  const host = await startHost(options);
  const app = createApp(host, options, claim.leave);
  console.log(`Velmora is running at ${host.newAddress()}`);
  tellStarts(app);
  if (options.open) app.showWindow();
}

/**
 * @param {Options} options
 * @returns {Promise<RunningHost>}
 */
async function startHost({ port, data, device, language, link }) {
  /** @type {{ startHost: import('./RunningHost.ts').StartHost }} */
  const host = await import(pathToFileURL(join(ROOT, 'build', 'host', 'main.js')).href);
  const settings = {
    dataDirectory: data,
    pageDirectory: join(ROOT, 'build', 'page'),
    device,
    language,
    link,
    updates: RELEASE.updates,
  };
  try {
    return await host.startHost({ ...settings, port: port ?? USUAL_PORT });
  } catch (error) {
    const { code } = /** @type {NodeJS.ErrnoException} */ (error);
    // Windows keeps whole ranges of ports for itself, other ones after each start.
    if ((code === 'EADDRINUSE' || code === 'EACCES') && port === null)
      return host.startHost({ ...settings, port: 0 });
    if (code === 'EADDRINUSE') throw new LaunchError(`Port ${port} is taken by another program.`);
    if (code === 'SQLITE_FULL' || code === 'SQLITE_IOERR_SHMSIZE')
      throw new LaunchError(`The disk is full: the settings in ${data} cannot be opened.`);
    if (code?.startsWith('SQLITE_'))
      throw new LaunchError(`The settings in ${data} cannot be opened (${code}).`);
    if (code === 'EACCES' && port) throw new LaunchError(`Port ${port} may not be used by this user.`);
    throw error;
  }
}

/**
 * The host with its window, as later starts find them.
 * @typedef {{ host: RunningHost, showWindow: () => void }} App
 */

/**
 * @param {RunningHost} host
 * @param {Options} options
 * @param {() => void} leave lets later starts wait for the end of this one
 * @returns {App}
 */
function createApp(host, { data, device, fullScreen, open }, leave) {
  /** @type {import('./openWindow.mjs').AppWindow | null} */
  let window = null;
  let stops = false;
  let failedAt = Number.NEGATIVE_INFINITY;

  async function stop() {
    if (stops) return;
    stops = true;
    leave();
    window?.close();
    // Nobody can stop a statement that runs, and what is not committed does not count.
    setTimeout(() => process.kill(process.pid, 'SIGKILL'), LONGEST_END_MS);
    await host.close();
    process.exit(0);
  }
  // Where the shell is bash, Ctrl+C comes a second time from npm: unheard, it would end this before all is closed.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop);

  // By itself, Node.js would end, and with it what is on the screen. What must last is in the databases.
  process.on('uncaughtException', (error) => {
    console.error(`Nobody waited for this error: ${describeError(error)}`);
    if (stops) process.exit(1);
  });

  const tellAddress = () =>
    console.log(`No window shows Velmora. Open this address in a browser instead: ${host.newAddress()}`);

  function showWindow() {
    if (window) return window.raise();
    if (!hasDisplay()) return;
    const chromium = findChromium();
    if (!chromium) return console.log('Open this address in a browser.');
    window = openWindow({
      chromium,
      newAddress: host.newAddress,
      profile: profileFolder(chromium, data),
      device,
      fullScreen,
      onUnopened: tellAddress,
    });
    window.closed.then((end) => {
      window = null;
      if (end === 'closed' && open) stop();
      if (end !== 'failed' || stops) return;
      const isRepeated = Date.now() - failedAt < FAILURE_PAUSE_MS;
      failedAt = Date.now();
      if (isRepeated) tellAddress();
      else showWindow();
    });
  }
  return { host, showWindow };
}

function hasDisplay() {
  if (process.platform === 'darwin' || process.platform === 'win32') return true;
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}
