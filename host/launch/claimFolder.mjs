import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  rmSync,
  statSync,
} from 'node:fs';
import net from 'node:net';
import { dirname, join } from 'node:path';
import { json } from 'node:stream/consumers';
import { setTimeout as delay } from 'node:timers/promises';
import { LaunchError } from './LaunchError.mjs';

// The longest path of a socket is 107 bytes on Linux and 103 on macOS.
const LONGEST_SOCKET_PATH = 100;

const LOCK = 'host.lock';
const SETTINGS = 'velmora.db';
// Whoever wants sync may put it there before the first start.
const CLIENT = 'google-client.json';

// One that starts or ends at this moment answers after a moment, or is gone.
const RETRY_MS = 50;
const PATIENCE_MS = 15_000;

/**
 * What a further start on the same data asks of the one that runs.
 * @typedef {object} Request
 * @property {string | null} link
 * @property {boolean} open
 */

/**
 * Makes this process the only one on a data folder. When another one holds it, that one gets the request,
 * and its answer comes back; otherwise `answer` will serve the requests of later starts.
 * @template T
 * @param {string} folder
 * @param {Request} request
 * @param {(request: Request) => Promise<T>} answer
 * @returns {Promise<{ answer: T } | { leave: () => void }>} `leave`, when the folder is ours: later starts wait from
 * then on until this process has ended
 */
export async function claimFolder(folder, request, answer) {
  prepareFolder(folder);
  const path = socketPath(folder);
  const patienceEnds = Date.now() + PATIENCE_MS;
  for (;;) {
    const reply = await ask(path, request);
    if (reply) return reply;
    const leave = lock(join(folder, LOCK)) && (await listen(path, answer));
    if (leave) return { leave };
    if (Date.now() > patienceEnds)
      throw new LaunchError(`The Velmora that runs on ${folder} does not answer.`);
    await delay(RETRY_MS);
  }
}

/**
 * Leaves the folder to this user alone.
 * @param {string} folder
 */
function prepareFolder(folder) {
  try {
    makeFolder(folder);
    accessSync(`${folder}/.`, constants.W_OK | constants.X_OK);
    for (const path of [folder, join(folder, SETTINGS)]) {
      const owner = statSync(path, { throwIfNoEntry: false })?.uid;
      if (process.getuid && owner !== undefined && owner !== process.getuid())
        throw new LaunchError(`${path} belongs to another user.`);
    }
    const names = readdirSync(folder);
    // Closed to all others, a folder such as /tmp would stop the whole computer.
    if (names.length > 0 && ![LOCK, SETTINGS, CLIENT].some((name) => names.includes(name)))
      throw new LaunchError(`The data folder ${folder} holds other things. Name one of its own.`);
    chmodSync(folder, 0o700);
  } catch (error) {
    if (error instanceof LaunchError) throw error;
    const { code } = /** @type {NodeJS.ErrnoException} */ (error);
    throw new LaunchError(`The data folder ${folder} cannot be written to (${code}).`);
  }
}

/**
 * Node.js' own way with parents never returns for a folder that the system refuses with ENOENT, as in /proc.
 * @param {string} folder
 */
function makeFolder(folder) {
  if (existsSync(folder)) return;
  if (dirname(folder) !== folder) makeFolder(dirname(folder));
  mkdirSync(folder, { mode: 0o700 });
}

/**
 * The system takes the lock back when this process ends, however it ends.
 * @param {string} file
 * @returns {boolean} false while another process holds it
 */
function lock(file) {
  // There a pipe has one server and goes with it.
  if (process.platform === 'win32') return true;
  if (process.platform === 'darwin') {
    const O_EXLOCK = 0x20;
    try {
      openSync(file, constants.O_RDWR | constants.O_CREAT | constants.O_NONBLOCK | O_EXLOCK, 0o600);
      return true;
    } catch (error) {
      if (/** @type {NodeJS.ErrnoException} */ (error).code === 'EAGAIN') return false;
      throw error;
    }
  }
  const descriptor = openSync(file, 'a', 0o600);
  // The lock belongs to the open file, which the command shares with this process.
  const { status, error } = spawnSync('flock', ['-n', '3'], {
    stdio: ['ignore', 'ignore', 'ignore', descriptor],
  });
  // Without the command two starts in the same moment are not told apart.
  if (status === 0 || error) return true;
  closeSync(descriptor);
  return false;
}

/** @param {string} folder */
function socketPath(folder) {
  if (process.platform === 'win32') {
    return `\\\\.\\pipe\\velmora-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`;
  }
  const path = join(folder, 'host.sock');
  if (Buffer.byteLength(path) <= LONGEST_SOCKET_PATH || process.platform !== 'linux') return path;
  return `/proc/self/fd/${openSync(folder, 'r')}/host.sock`;
}

/**
 * @param {string} path
 * @param {(request: Request) => Promise<unknown>} answer
 * @returns {Promise<(() => void) | null>} ends it; null when the socket is taken
 */
function listen(path, answer) {
  const server = net.createServer({ allowHalfOpen: true }, (socket) => {
    socket.on('error', () => {});
    readRequest(socket)
      .then(answer)
      .then((reply) => socket.end(JSON.stringify({ answer: reply }), () => socket.destroy()))
      .catch(() => socket.destroy());
  });
  // Only the holder of the lock comes here: what lies there was left by a process that had no time to end well.
  if (process.platform !== 'win32') rmSync(path, { force: true });
  const mask = process.umask(0o077);
  return new Promise((resolve, reject) => {
    server.on('error', (/** @type {NodeJS.ErrnoException} */ error) => {
      process.umask(mask);
      if (error.code === 'EADDRINUSE') resolve(null);
      else reject(error);
    });
    server.listen(path, () => {
      process.umask(mask);
      // The socket alone is no reason to go on running.
      server.unref();
      const leave = () => void server.close();
      if (process.platform !== 'win32') process.once('exit', () => rmSync(path, { force: true }));
      resolve(leave);
    });
  });
}

/**
 * A line ends it: on Windows the end of one direction is that of both, and no answer would come through.
 * @param {net.Socket} socket
 * @returns {Promise<Request>}
 */
async function readRequest(socket) {
  let text = '';
  // The socket has to live on for the answer.
  for await (const part of socket.setEncoding('utf8').iterator({ destroyOnReturn: false })) {
    text += part;
    if (text.endsWith('\n')) break;
  }
  return JSON.parse(text);
}

/**
 * @param {string} path
 * @param {Request} request
 * @returns {Promise<any>} null when nobody answers
 */
async function ask(path, request) {
  const socket = net.connect({ path, allowHalfOpen: true });
  const line = `${JSON.stringify(request)}\n`;
  if (process.platform === 'win32') socket.write(line);
  // A host from before an update waits for the end.
  else socket.end(line);
  try {
    return await json(socket);
  } catch {
    return null;
  } finally {
    socket.destroy();
  }
}
