import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { threadFiles } from './host/bundleForNode.mjs';

export default defineConfig({
  plugins: [react(), threadFiles()],
  resolve: {
    alias: { 'react-native': 'react-native-web' },
    // A second copy of react-dom would make flushSync do nothing.
    dedupe: ['react', 'react-dom'],
  },
  build: {
    outDir: 'build/page',
    emptyOutDir: true,
    target: 'chrome120',
    sourcemap: true,
    // Updates hand on what the packages have made, and most want their words to go with it.
    license: { fileName: 'licenses.md' },
  },
});
