import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { findChromium } from '../host/findChromium.mjs';
import { howToGetBrowser } from '../host/launch/installBrowser.mjs';
import { howToGetConverter } from '../host/launch/installConverter.mjs';
import { installOnDebian } from '../host/launch/installOnDebian.mjs';
import { installPackages } from '../host/launch/installPackages.mjs';
import { LaunchError } from '../host/launch/LaunchError.mjs';
import { npmCall } from '../host/launch/npmCall.mjs';
import { findConverter } from '../host/media/convert/findConverter.mjs';

const ROOT = resolve(import.meta.dirname, '..');

/** @typedef {{ passed: number, failed: number }} Count */

/**
 * Installs what the checks need, runs all of them, and ends with the line that counts them.
 * @returns {Promise<number>} the exit code
 */
export async function runChecks() {
  try {
    installPackages(ROOT, { forTests: true });
    installPrograms();
  } catch (error) {
    if (!(error instanceof LaunchError)) throw error;
    console.error(error.message);
    return 1;
  }
  const counts = [
    ...(await Promise.all([runScript('The type check', 'types'), runScript('The linter', 'lint')])),
    await runTests(),
  ];
  const passed = counts.reduce((sum, count) => sum + count.passed, 0);
  const failed = counts.reduce((sum, count) => sum + count.failed, 0);
  console.log(`${passed} passed, ${failed} failed`);
  return failed === 0 ? 0 : 1;
}

function installPrograms() {
  if (!findChromium()) installOnDebian('chromium', 'for the tests');
  if (!findChromium()) throw new LaunchError(howToGetBrowser());
  if (!findConverter()) installOnDebian('ffmpeg', 'for the tests');
  if (!findConverter()) throw new LaunchError(howToGetConverter());
}

/**
 * Runs a script of package.json and shows what it says only when it fails.
 * @param {string} title
 * @param {string} script
 * @returns {Promise<Count>}
 */
async function runScript(title, script) {
  const { command, args, shell } = npmCall(['run', '--silent', script]);
  const child = spawn(command, args, { cwd: ROOT, shell });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
  }
  const code = await new Promise((resolve) => child.on('close', resolve));
  if (code === 0) return { passed: 1, failed: 0 };
  console.log(`${title} failed:\n\n${output}`);
  return { passed: 0, failed: 1 };
}

/** @returns {Promise<Count>} */
async function runTests() {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-tests-'));
  const results = join(folder, 'results.json');
  const vitest = join(ROOT, 'node_modules', 'vitest', 'vitest.mjs');
  const reporter = process.stdout.isTTY ? 'default' : 'minimal';
  const options = [
    ...['--silent=passed-only', `--reporter=${reporter}`],
    `--reporter=${join(ROOT, 'tests', 'RetriedTests.mjs')}`,
    ...['--reporter=json', `--outputFile.json=${results}`],
  ];
  const child = spawn(process.execPath, [vitest, 'run', ...options], { cwd: ROOT, stdio: 'inherit' });
  const code = await new Promise((resolve) => child.on('close', resolve));
  const count = readCount(results);
  rmSync(folder, { recursive: true });
  if (count.passed + count.failed === 0) console.log('No test ran.');
  // An error outside the tests counts as a failure too.
  if (count.failed === 0 && (code !== 0 || count.passed === 0)) count.failed = 1;
  return count;
}

/**
 * @param {string} file
 * @returns {Count}
 */
function readCount(file) {
  const count = { passed: 0, failed: 0 };
  /** @type {{ status: string, assertionResults: { status: string }[] }[]} */
  let files = [];
  try {
    files = JSON.parse(readFileSync(file, 'utf8')).testResults;
  } catch {}
  for (const { status, assertionResults } of files) {
    const failed = assertionResults.filter((test) => test.status === 'failed').length;
    count.passed += assertionResults.filter((test) => test.status === 'passed').length;
    // A file that could not even be loaded has no tests to fail.
    count.failed += status === 'failed' ? Math.max(failed, 1) : failed;
  }
  return count;
}
