import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { VLAndroidTvPreview } from '../../src/native/androidTvPreview';

/** The row for a launcher on this computer: a file that it can read. */
export function createLauncherRow(dataDirectory: string): VLAndroidTvPreview {
  const file = join(dataDirectory, 'launcher-row.json');
  return {
    publishPayload: (json) => writeFile(file, json, { mode: 0o600 }),
    clear: () => rm(file, { force: true }),
  };
}
