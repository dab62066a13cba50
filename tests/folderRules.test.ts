import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { expect, test } from 'vitest';

/** Which folders a folder may import; an arrow that points up is a design fault. */
const MAY_IMPORT: Record<string, readonly string[]> = {
  'src/native': [],
  'src/core': ['src/native'],
  'src/tv': ['src/core', 'src/native'],
  'src/library': ['src/core', 'src/native'],
  'src/providers': ['src/library', 'src/core', 'src/native'],
  'src/epg': ['src/providers', 'src/library', 'src/core', 'src/native'],
  'src/state': ['src/tv', 'src/epg', 'src/providers', 'src/library', 'src/core', 'src/native'],
  host: ['src/native'],
};
const ABOVE_STATE = ['src/state', ...(MAY_IMPORT['src/state'] ?? [])];
for (const folder of ['src/player', 'src/screens', 'src/sync', 'src/editor'])
  MAY_IMPORT[folder] = ABOVE_STATE;

const root = resolve(__dirname, '..');
const IMPORT = /(?:\bfrom|\bimport)\s*\(?\s*'(\.[^']+)'/g;

function folderOf(file: string): string {
  const parts = relative(root, file).split('/');
  return parts[0] === 'src' ? parts.slice(0, 2).join('/') : (parts[0] ?? '');
}

function sourceFiles(folder: string): string[] {
  return readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\.tsx?$/.test(name))
    .map((name) => join(root, folder, name));
}

test('no folder imports one that stands above it', () => {
  const faults: string[] = [];
  for (const file of [...sourceFiles('src'), ...sourceFiles('host')]) {
    const from = folderOf(file);
    const allowed = MAY_IMPORT[from];
    if (!allowed) continue;
    for (const [, path = ''] of readFileSync(file, 'utf8').matchAll(IMPORT)) {
      const target = resolve(dirname(file), path);
      const to = folderOf(target);
      if (dirname(target) !== root && to !== from && !allowed.includes(to))
        faults.push(`${relative(root, file)} imports ${path}`);
    }
  }
  expect(faults).toEqual([]);
});
