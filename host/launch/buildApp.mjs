import { mkdirSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { LaunchError } from './LaunchError.mjs';
import { nameFixedFiles } from './nameFixedFiles.mjs';

const SOURCES = [
  'src',
  'host',
  'public',
  'index.html',
  'release.mjs',
  'vite.config.ts',
  'vite.editor.config.ts',
  'package.json',
  'package-lock.json',
];

/**
 * Builds the page and the host when a source is newer than the last build.
 * @param {string} root
 */
export async function buildApp(root) {
  const stamp = join(root, 'build', 'built');
  if (Math.max(...SOURCES.map((source) => lastChange(join(root, source)))) <= changeOf(stamp)) return;
  console.log('Building the app …');
  // What changes from here on belongs to the next build.
  const startedAt = new Date();
  const [{ build }, { buildPageScripts, bundleForNode }] = await Promise.all([
    import('vite'),
    import('../bundleForNode.mjs'),
  ]);
  try {
    await forPeople(async () => {
      await build({ root, configFile: join(root, 'vite.config.ts'), logLevel: 'error' });
      // Other devices at home get this one, under fixed names and without the app.
      await build({ configFile: join(root, 'vite.editor.config.ts'), logLevel: 'error' });
      await buildPageScripts(join(root, 'build', 'page'));
      nameFixedFiles(join(root, 'build', 'page'));
    });
    await bundleForNode({ main: join(root, 'host', 'main.ts') }, join(root, 'build', 'host'));
  } catch (error) {
    throw new LaunchError(`The app could not be built: ${/** @type {Error} */ (error).message}`);
  }
  mkdirSync(join(root, 'build'), { recursive: true });
  writeFileSync(stamp, '');
  utimesSync(stamp, startedAt, startedAt);
}

/**
 * Called by a test run, the build would otherwise be the one for development: many times slower, and the next start
 * would use it.
 * @param {() => Promise<unknown>} work
 */
async function forPeople(work) {
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = 'production';
  try {
    await work();
  } finally {
    if (NODE_ENV === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = NODE_ENV;
  }
}

/**
 * The last change of a file or of anything in a folder; a deletion changes its folder.
 * @param {string} path
 * @returns {number}
 */
function lastChange(path) {
  const own = changeOf(path);
  if (own === 0 || !statSync(path).isDirectory()) return own;
  const members = readdirSync(path).filter((name) => !name.includes('.test.'));
  return Math.max(own, ...members.map((name) => lastChange(join(path, name))));
}

/** @param {string} path */
function changeOf(path) {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
}
