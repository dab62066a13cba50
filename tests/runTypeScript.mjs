// Runs one TypeScript entry under Node.js: node tests/runTypeScript.mjs tests/provider/main.ts [arguments]
import { basename, dirname, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundleForNode } from '../host/bundleForNode.mjs';

const [entry, ...rest] = process.argv.slice(2);
if (!entry) {
  console.error('Name the TypeScript file to run.');
  process.exit(1);
}
const outDir = resolve('build/run', basename(dirname(entry)));
await bundleForNode({ main: resolve(entry) }, outDir);
const main = join(outDir, 'main.js');
process.argv.splice(1, Number.POSITIVE_INFINITY, main, ...rest);
await import(pathToFileURL(main).href);
