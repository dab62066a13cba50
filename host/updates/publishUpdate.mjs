import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { digestOf, packUpdate } from './updateArchive.mjs';

/**
 * Puts a built page where installed apps look for it, in a folder that any web server can serve.
 * @param {object} options
 * @param {string} options.pageDirectory
 * @param {string} options.privateKey as PEM
 * @param {string} options.runtimeVersion
 * @param {number} options.createdAt
 * @param {string} options.folder what the update server serves as its "/"
 */
export async function publishUpdate({ pageDirectory, privateKey, runtimeVersion, createdAt, folder }) {
  const paths = readdirSync(pageDirectory, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !entry.name.endsWith('.map'))
    .map((entry) => join(entry.parentPath, entry.name));
  const files = Object.fromEntries(
    paths.map((path) => [path.slice(pageDirectory.length + 1).replaceAll('\\', '/'), readFileSync(path)]),
  );
  const updates = join(folder, 'redizevodeziz', 'updates');
  const archive = `page-${createdAt}.update`;
  mkdirSync(updates, { recursive: true });
  writeFileSync(join(updates, archive), await packUpdate({ runtimeVersion, createdAt, files }, privateKey));
  const start = digestOf(readFileSync(join(pageDirectory, 'index.html')));
  writeFileSync(join(updates, 'manifest'), JSON.stringify({ runtimeVersion, createdAt, start, archive }));
}
