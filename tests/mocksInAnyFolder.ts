import type { Plugin } from 'vite';

/**
 * Vitest takes the file that mocks a module from an address, in which a space or an umlaut of the project's folder is
 * encoded. Seen from such a file no module is found, and the tests would run with the real ones.
 */
export function mocksInAnyFolder(): Plugin {
  let root = '';
  let encodedRoot = '';
  return {
    name: 'mocks-in-any-folder',
    enforce: 'pre',
    configResolved(config) {
      root = config.root;
      encodedRoot = new URL(`http://localhost/${root}`).pathname.slice(1);
    },
    resolveId(id, importer = '') {
      const start = importer.indexOf(encodedRoot);
      return root === encodedRoot || start < 0 ? null : this.resolve(id, decodeURI(importer.slice(start)));
    },
  };
}
