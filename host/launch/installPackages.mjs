import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { LaunchError } from './LaunchError.mjs';
import { npmCall } from './npmCall.mjs';
import { reasonOfNpm } from './reasonOfNpm.mjs';

/** @typedef {Record<string, { version?: string, optional?: boolean, dev?: boolean }>} Packages */

/**
 * Installs the packages of the lock file unless they are all there; those for tests only when asked to.
 * @param {string} root
 * @param {{ forTests?: boolean }} [options]
 */
export function installPackages(root, { forTests = false } = {}) {
  if (hasPackages(root, forTests) && fitThisNode(root)) return;
  console.log('Installing packages; the first time this takes some minutes …');
  const { command, args, shell } = npmCall(forTests ? ['ci'] : ['ci', '--omit=dev']);
  // Where a package is compiled and not downloaded.
  const flags = `${process.env.CXXFLAGS ?? ''} -include "${join(import.meta.dirname, 'objectWrap.h')}"`;
  const env = { ...process.env, CXXFLAGS: flags };
  const result = spawnSync(command, args, { cwd: root, encoding: 'utf8', shell, env });
  if (result.status === 0) return;
  const reason = result.error?.message ?? reasonOfNpm(result.stderr) ?? 'npm ci failed';
  throw new LaunchError(`The packages could not be installed: ${reason}. "npm ci" shows more.`);
}

/**
 * npm keeps a list of what it has installed; packages for other platforms are missing in it.
 * @param {string} root
 * @param {boolean} forTests
 */
function hasPackages(root, forTests) {
  const wanted = readPackages(join(root, 'package-lock.json'));
  const installed = readPackages(join(root, 'node_modules', '.package-lock.json'));
  return Object.entries(wanted).every(
    ([path, { version, optional, dev }]) =>
      path === '' || optional || (dev && !forTests) || installed[path]?.version === version,
  );
}

/**
 * What was compiled for another Node.js names it. Loading it would tell as well, but then this process could not load
 * what replaces it.
 * @param {string} root
 */
function fitThisNode(root) {
  const compiled = join(root, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node');
  if (!existsSync(compiled)) return true;
  const name = 'node_register_module_v';
  const content = readFileSync(compiled);
  return !content.includes(name) || content.includes(`${name}${process.versions.modules}\0`);
}

/**
 * @param {string} file
 * @returns {Packages}
 */
function readPackages(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8')).packages;
  } catch {
    return {};
  }
}
