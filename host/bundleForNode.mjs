import { builtinModules } from 'node:module';
import { build } from 'vite';

/**
 * Bundles TypeScript entries into plain modules that Node.js runs; packages stay outside the bundle.
 * @param {Record<string, string>} entries name of the output file (without ".js") to source file
 * @param {string} outDir
 */
export async function bundleForNode(entries, outDir) {
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      ssr: true,
      target: 'node20',
      outDir,
      emptyOutDir: true,
      minify: false,
      sourcemap: true,
      rollupOptions: {
        input: entries,
        external: [...builtinModules, /^node:/],
        output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
      },
    },
  });
}
