import { createHash } from 'node:crypto';
import { appendFileSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/** What a page brings along under names that stay the same. */
const FOLDERS = ['editor', 'scripts'];

/**
 * Installed apps know a newer page by its "index.html" alone. It names what it loads by its content, and now the rest.
 * @param {string} pageDirectory
 */
export function nameFixedFiles(pageDirectory) {
  const digest = createHash('sha256');
  for (const folder of FOLDERS) {
    const names = readdirSync(join(pageDirectory, folder), { recursive: true, encoding: 'utf8' });
    for (const name of names.filter((each) => /\.(js|css|html)$/.test(each)).sort())
      digest.update(readFileSync(join(pageDirectory, folder, name)));
  }
  appendFileSync(join(pageDirectory, 'index.html'), `<!-- ${digest.digest('hex')} -->\n`);
}
