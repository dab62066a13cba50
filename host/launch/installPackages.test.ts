import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { installPackages } from './installPackages.mjs';

test('packages that were compiled for another Node.js are installed anew', () => {
  const root = mkdtempSync(join(tmpdir(), 'velmora-packages-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const compiled = join(root, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node');
  mkdirSync(dirname(compiled), { recursive: true });
  writeFileSync(compiled, 'node_register_module_v1\0');
  const project = { name: 'app', version: '1.0.0' };
  writeFileSync(join(root, 'package.json'), JSON.stringify(project));
  const lock = { ...project, lockfileVersion: 3, packages: { '': project } };
  writeFileSync(join(root, 'package-lock.json'), JSON.stringify(lock));
  installPackages(root);
  expect(existsSync(compiled)).toBe(false);
});
