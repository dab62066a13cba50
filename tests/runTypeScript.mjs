// Runs one TypeScript entry under Node.js: node tests/runTypeScript.mjs tests/provider/main.ts [arguments]
import { rmSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundleForNode } from '../host/bundleForNode.mjs';

const [entry, ...rest] = process.argv.slice(2);
if (!entry) {
  console.error('Name the TypeScript file to run.');
  process.exit(1);
}
// Two runs at the same time must not take each other's files away.
const outDir = resolve('build/run', `${basename(dirname(entry))}-${process.pid}`);
process.on('exit', () => rmSync(outDir, { recursive: true, force: true }));
await bundleForNode({ main: resolve(entry) }, outDir);
const main = join(outDir, 'main.js');
process.argv.splice(1, Number.POSITIVE_INFINITY, main, ...rest);
await import(pathToFileURL(main).href);
