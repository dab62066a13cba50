import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'microsoft-edge',
];

/** The first Chromium on the PATH, or the one that VELMORA_CHROMIUM names; null when there is none. */
export function findChromium(environment = process.env) {
  if (environment.VELMORA_CHROMIUM) return environment.VELMORA_CHROMIUM;
  for (const folder of (environment.PATH ?? '').split(delimiter)) {
    for (const name of NAMES) {
      const file = join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {}
    }
  }
  return null;
}
