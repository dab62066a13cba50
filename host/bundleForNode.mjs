import { createHash } from 'node:crypto';
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { builtinModules } from 'node:module';
import { basename, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';

const ROOT = resolve(import.meta.dirname, '..');

/**
 * Bundles TypeScript entries into plain modules that Node.js runs; packages stay outside the bundle.
 * @param {Record<string, string>} entries name of the output file (without ".js") to source file
 * @param {string} outDir
 */
export async function bundleForNode(entries, outDir) {
  await build(settings(entries, { outDir, emptyOutDir: true }));
}

/**
 * Bundles the scripts that a page brings along for threads of the host. They hold the packages that they need: an update
 * of the page lies where there are none.
 * @param {string} pageDirectory
 * @param {string} root of the project
 */
export async function buildPageScripts(pageDirectory, root = ROOT) {
  const entries = { imports: resolve(root, 'src/imports/start.ts') };
  const outDir = resolve(pageDirectory, 'scripts');
  await build({ ...settings(entries, { outDir, emptyOutDir: true }), root, ssr: { noExternal: true } });
}

/**
 * `import file from './worker.ts?thread'` gives the address of the built file, for `new Worker(new URL(file))`.
 * In a bundle the thread is one more file of it; in tests, where nothing is bundled, it is built when first asked for.
 * @returns {import('vite').Plugin}
 */
export function threadFiles() {
  let bundles = true;
  /** @type {Set<string>} */
  const threads = new Set();
  return {
    name: 'thread-files',
    enforce: 'pre',
    configResolved(config) {
      bundles = config.command === 'build';
    },
    async load(id) {
      const [file = '', query] = id.split('?');
      if (query !== 'thread') return null;
      if (!bundles) return `export default ${JSON.stringify(await buildThread(file))}`;
      const reference = this.emitFile({ type: 'chunk', id: file, name: basename(file, '.ts') });
      threads.add(reference);
      return `export default import.meta.ROLLUP_FILE_URL_${reference}`;
    },
    // The thread lies beside the bundle; all other files have an address on a server.
    resolveFileUrl: ({ referenceId, relativePath }) =>
      threads.has(referenceId) ? `new URL(${JSON.stringify(relativePath)}, import.meta.url).href` : null,
  };
}

/**
 * The file is named after its content and moved into place, so that test runs side by side don't disturb each other.
 * @param {string} file
 */
async function buildThread(file) {
  const name = basename(file, '.ts');
  const built = await build(settings({ [name]: file }, { write: false }));
  const [output] = Array.isArray(built) ? built : [built];
  if (!output || !('output' in output)) throw new Error(`${name} was not built`);
  const { code } = output.output[0];
  const folder = resolve(ROOT, 'build/threads');
  const target = resolve(
    folder,
    `${name}-${createHash('sha256').update(code).digest('hex').slice(0, 12)}.js`,
  );
  mkdirSync(folder, { recursive: true });
  writeFileSync(`${target}.${process.pid}`, code);
  renameSync(`${target}.${process.pid}`, target);
  return pathToFileURL(target).href;
}

/**
 * @param {Record<string, string>} entries
 * @param {import('vite').BuildEnvironmentOptions} output
 * @returns {import('vite').InlineConfig}
 */
function settings(entries, output) {
  return {
    // An entry in the system's autostart runs in another folder.
    root: ROOT,
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [threadFiles()],
    build: {
      ssr: true,
      target: 'node20',
      minify: false,
      sourcemap: true,
      rollupOptions: {
        input: entries,
        external: [...builtinModules, /^node:/],
        output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
      },
      ...output,
    },
  };
}
