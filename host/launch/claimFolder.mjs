import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, openSync, rmSync } from 'node:fs';
import net from 'node:net';
import { dirname, join } from 'node:path';
import { json } from 'node:stream/consumers';
import { LaunchError } from './LaunchError.mjs';

// The longest path of a socket is 107 bytes on Linux and 103 on macOS.
const LONGEST_SOCKET_PATH = 100;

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
 * @returns {Promise<T | null>} null when the folder is ours
 */
export async function claimFolder(folder, request, answer) {
  try {
    makeFolder(folder);
    accessSync(`${folder}/.`, constants.W_OK | constants.X_OK);
  } catch (error) {
    const { code } = /** @type {NodeJS.ErrnoException} */ (error);
    throw new LaunchError(`The data folder ${folder} cannot be written to (${code}).`);
  }
  const path = socketPath(folder);
  for (;;) {
    if (await listen(path, answer)) return null;
    try {
      return await ask(path, request);
    } catch (error) {
      const { code } = /** @type {NodeJS.ErrnoException} */ (error);
      // A process that had no time to end well has left the socket behind.
      if (code === 'ECONNREFUSED') rmSync(path, { force: true });
      else if (code !== 'ENOENT')
        throw new LaunchError(`The Velmora that runs on ${folder} does not answer.`);
    }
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
 * @returns {Promise<boolean>} false when the socket is taken
 */
function listen(path, answer) {
  const server = net.createServer({ allowHalfOpen: true }, (socket) => {
    socket.on('error', () => {});
    // The socket has to live on for the answer.
    json(socket.iterator({ destroyOnReturn: false }))
      .then((request) => answer(/** @type {Request} */ (request)))
      .then((reply) => socket.end(JSON.stringify(reply)))
      .catch(() => socket.destroy());
  });
  return new Promise((resolve, reject) => {
    server.on('error', (/** @type {NodeJS.ErrnoException} */ error) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(path, () => {
      // The socket alone is no reason to go on running.
      server.unref();
      resolve(true);
    });
  });
}

/**
 * @param {string} path
 * @param {Request} request
 * @returns {Promise<any>}
 */
function ask(path, request) {
  const socket = net.connect({ path, allowHalfOpen: true });
  socket.end(JSON.stringify(request));
  return json(socket);
}
