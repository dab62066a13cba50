import { closeSync, openSync, readlinkSync, readSync } from 'node:fs';
import { basename, dirname, resolve } from 'node:path';

const IS_COMMAND_OF_SNAP = /\/snap\/bin\/[^/]+$/;
const RUNS_SNAPS = /\/usr\/bin\/snap$/;
/** Ubuntu's package of Chromium holds nothing but a script that calls the snap. */
const CALL_IN_SCRIPT = /^#!.*?(\/[^\s"']*snap\/bin\/[\w.-]+)/s;
const LONGEST_SCRIPT = 4_096;

/**
 * A snap may neither touch hidden folders of the home nor anything outside of it.
 * @param {string} program
 * @returns {{ name: string, command: string } | null} null for a program without such limits; the command need not exist:
 * a script outlives its snap
 */
export function findSnap(program) {
  const next = readLink(program) ?? CALL_IN_SCRIPT.exec(readStart(program))?.[1];
  if (next && !RUNS_SNAPS.test(next)) return findSnap(next);
  return next || IS_COMMAND_OF_SNAP.test(program) ? snapOf(program) : null;
}

/**
 * A further command of a snap is called "SNAP.COMMAND".
 * @param {string} command
 */
const snapOf = (command) => ({ name: basename(command).replace(/\..*/, ''), command });

/** @param {string} file */
function readLink(file) {
  try {
    return resolve(dirname(file), readlinkSync(file));
  } catch {
    return null;
  }
}

/** @param {string} file */
function readStart(file) {
  try {
    const descriptor = openSync(file, 'r');
    const bytes = Buffer.alloc(LONGEST_SCRIPT);
    const length = readSync(descriptor, bytes);
    closeSync(descriptor);
    return bytes.toString('latin1', 0, length);
  } catch {
    return '';
  }
}
