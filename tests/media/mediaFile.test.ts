import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { mediaFile } from './mediaFile';

test('a file is made all the same when the encoder crashes in the middle', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-encoder-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // It is found before the real one, and only once.
  const crashing = '#!/bin/sh\necho begun > sound.wav\nrm "$0"\nkill -SEGV $$\n';
  writeFileSync(join(folder, 'ffmpeg'), crashing, { mode: 0o755 });
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  onTestFinished(() => void vi.unstubAllEnvs());

  const path = await mediaFile(() => ({
    inputs: { 'new.txt': randomUUID() },
    arguments: ['-f', 'lavfi', '-i', 'sine=duration=1', 'sound.wav'],
    output: 'sound.wav',
  }))();
  onTestFinished(() => rmSync(path));
  expect(statSync(path).size).toBeGreaterThan(80_000);
});
