import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { buildApp } from './buildApp.mjs';

test.each(['src/app/App.tsx', 'release.mjs', 'package.json'])('a change of %s is built', async (source) => {
  const root = mkdtempSync(join(tmpdir(), 'velmora-build-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const file of [source, 'build/built']) {
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), '');
  }
  await buildApp(root);
  const later = new Date(Date.now() + 60_000);
  utimesSync(join(root, source), later, later);
  // There is nothing to build it with.
  await expect(buildApp(root)).rejects.toThrow('could not be built');
});
