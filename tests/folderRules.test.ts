import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { expect, test } from 'vitest';

/** Which folders a folder may import; an arrow that points up is a design fault. */
const MAY_IMPORT: Record<string, readonly string[]> = {
  'src/native': [],
  'src/ui': ['src/native'],
  'src/core': ['src/native'],
  'src/tv': ['src/core', 'src/ui', 'src/native'],
  'src/library': ['src/core', 'src/native'],
  'src/providers': ['src/library', 'src/core', 'src/native'],
  'src/epg': ['src/providers', 'src/library', 'src/core', 'src/native'],
  'src/imports': ['src/epg', 'src/providers', 'src/library', 'src/core', 'src/native'],
  host: ['src/native'],
};
const BELOW_STATE = Object.keys(MAY_IMPORT).filter((folder) => folder !== 'host');
MAY_IMPORT['src/state'] = BELOW_STATE;
const SHARED_BY_SCREENS = ['src/state', ...BELOW_STATE];
MAY_IMPORT['src/weather'] = SHARED_BY_SCREENS;
MAY_IMPORT['src/updates'] = SHARED_BY_SCREENS;
MAY_IMPORT['src/browse'] = ['src/weather', ...SHARED_BY_SCREENS];
/** These stand side by side and never import each other; src/app joins them. */
const SIDE_BY_SIDE = ['src/browse', 'src/weather', 'src/updates', ...SHARED_BY_SCREENS];

const root = resolve(__dirname, '..');
const IMPORT = /(?:\bfrom|\bimport)\s*\(?\s*'(\.[^']+)'/g;

/** Each screen is a folder of its own. */
function folderOf(file: string): string {
  const parts = relative(root, file).split('/');
  if (parts[0] !== 'src') return parts[0] ?? '';
  return parts.slice(0, parts[1] === 'screens' ? 3 : 2).join('/');
}

function sourceFiles(folder: string): string[] {
  return readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\.tsx?$/.test(name))
    .map((name) => join(root, folder, name));
}

test('no folder imports one that stands above or beside it', () => {
  const faults: string[] = [];
  for (const file of [...sourceFiles('src'), ...sourceFiles('host')]) {
    const from = folderOf(file);
    if (from === 'src/app') continue;
    const allowed = MAY_IMPORT[from] ?? SIDE_BY_SIDE;
    for (const [, path = ''] of readFileSync(file, 'utf8').matchAll(IMPORT)) {
      const target = resolve(dirname(file), path);
      const to = folderOf(target);
      if (dirname(target) !== root && to !== from && !allowed.includes(to))
        faults.push(`${relative(root, file)} imports ${path}`);
    }
  }
  expect(faults).toEqual([]);
});
