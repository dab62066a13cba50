import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/** The page that other devices at home open to order the library: one file of each kind, by fixed names. */
export default defineConfig({
  plugins: [react()],
  root: join(import.meta.dirname, 'src/editor/page'),
  build: {
    outDir: '../../../build/page/editor',
    emptyOutDir: true,
    // Phones and laptops keep their browsers for years.
    target: 'es2020',
    modulePreload: false,
    rollupOptions: { output: { entryFileNames: 'editor.js', assetFileNames: 'editor[extname]' } },
  },
});
