import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createSqliteThreads } from './createSqliteThreads';

test('a connection that is still opening is closed with the others', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-sqlite-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const threads = createSqliteThreads(folder);
  let hasEnded = false;
  threads.connect('late.db').then(({ ended }) =>
    ended.then(() => {
      hasEnded = true;
    }),
  );
  await threads.close();
  expect(hasEnded).toBe(true);
  // Nobody would close it any more.
  await expect(threads.connect('later.db')).rejects.toThrow('closed');
});
