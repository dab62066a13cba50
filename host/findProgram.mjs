import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const ENDING = process.platform === 'win32' ? '.exe' : '';

/**
 * The programs on the PATH that have one of the names, in the order in which they would be run.
 * @param {readonly string[]} names
 */
export function findPrograms(names, environment = process.env) {
  const folders = (environment.PATH ?? '').split(delimiter).filter(Boolean);
  const files = folders.flatMap((folder) => names.map((name) => join(folder, name + ENDING)));
  return files.filter(isExecutable);
}

/**
 * The first of them, or null.
 * @param {readonly string[]} names
 */
export const findProgram = (names, environment = process.env) => findPrograms(names, environment)[0] ?? null;

/** @param {string} file */
export function isExecutable(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
