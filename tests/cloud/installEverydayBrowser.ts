import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

/**
 * Takes the place of the browser that people use every day, for hosts in this process: it follows the address that it
 * is told to open. With `cloud.signIn.consent` at "always" or "never", that answers the consent page.
 */
export function installEverydayBrowser(): void {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-browser-'));
  const script = `#!${process.execPath}\nfetch(process.argv[2]).then((page) => page.text());\n`;
  // As the system's own command is called on Linux.
  writeFileSync(join(folder, 'xdg-open'), script, { mode: 0o700 });
  process.env.PATH = `${folder}${delimiter}${process.env.PATH}`;
}
