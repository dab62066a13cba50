import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createServer } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { mocksInAnyFolder } from './mocksInAnyFolder';

test('in a folder whose name is no plain one, a test finds what it mocks', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'velmora-folder-')));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const root = join(folder, 'Meine Übung [TV]');
  mkdirSync(root);
  writeFileSync(join(root, 'mocked.ts'), '');
  const server = await createServer({
    configFile: false,
    root,
    plugins: [mocksInAnyFolder()],
    server: { middlewareMode: true, ws: false },
    optimizeDeps: { noDiscovery: true },
  });
  onTestFinished(() => server.close());
  const { pathname } = new URL(`http://localhost${root}/a.test.ts`);
  // Vitest puts the root before what does not begin with it.
  for (const importer of [pathname, join(root, pathname)]) {
    const found = await server.pluginContainer.resolveId('./mocked', importer);
    expect(found?.id).toBe(join(root, 'mocked.ts'));
  }
});
