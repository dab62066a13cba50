import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { nameFixedFiles } from './nameFixedFiles.mjs';

function startOf(script: string): string {
  const page = mkdtempSync(join(tmpdir(), 'velmora-page-'));
  for (const folder of ['editor', 'scripts/chunks']) mkdirSync(join(page, folder), { recursive: true });
  writeFileSync(join(page, 'index.html'), '<html></html>\n');
  writeFileSync(join(page, 'scripts/chunks/imports.js'), script);
  writeFileSync(join(page, 'scripts/chunks/imports.js.map'), page);
  nameFixedFiles(page);
  const start = readFileSync(join(page, 'index.html'), 'utf8');
  rmSync(page, { recursive: true });
  return start;
}

test('a page of which only a script has changed has another start, and the same page the same', () => {
  expect(startOf('former')).toBe(startOf('former'));
  expect(startOf('former')).not.toBe(startOf('newer'));
});
