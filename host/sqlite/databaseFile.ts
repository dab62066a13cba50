import { join } from 'node:path';

export function databaseFile(folder: string, name: string): string {
  // A name from the page must not lead out of the folder.
  if (!/^[\w-][\w. -]*$/.test(name)) throw new Error(`"${name}" is no name for a database`);
  return join(folder, name);
}
