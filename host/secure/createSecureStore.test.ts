import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { createSecureStore } from './createSecureStore';

const THIS_DEVICE = 'afterFirstUnlockThisDeviceOnly';
let directory: string;

beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), 'velmora-secure-'));
  return () => rmSync(directory, { recursive: true });
});

test('items survive a restart, encrypted and for their owner only', async () => {
  const store = createSecureStore({ directory });
  await Promise.all([
    store.setItem('__proto__', 'first', THIS_DEVICE),
    store.setItem('__proto__', 'pässword', THIS_DEVICE),
    store.setItem('drive/token', '', 'afterFirstUnlock'),
    store.setItem('gone', 'x', THIS_DEVICE),
  ]);
  await store.deleteItem('gone');
  await store.deleteItem('never there');

  const restarted = createSecureStore({ directory });
  expect(await Promise.all(['__proto__', 'drive/token', 'gone'].map(restarted.getItem))).toEqual([
    'pässword',
    '',
    null,
  ]);
  const files = readdirSync(directory);
  expect(files.sort()).toEqual(['secure.bin', 'secure.key']);
  for (const file of files) {
    expect(statSync(join(directory, file)).mode & 0o777).toBe(0o600);
    expect(readFileSync(join(directory, file), 'latin1')).not.toContain('ssword');
  }
});

test('a damaged store rejects reads; the next write sets it aside and begins anew', async () => {
  await createSecureStore({ directory }).setItem('a', 'kept', THIS_DEVICE);
  const itemsPath = join(directory, 'secure.bin');
  const keyPath = join(directory, 'secure.key');
  const sealed = readFileSync(itemsPath);
  const key = readFileSync(keyPath);

  const damaged = Buffer.from(sealed);
  damaged[damaged.length - 1]! ^= 1;
  const damages = [
    () => writeFileSync(itemsPath, damaged),
    () => writeFileSync(itemsPath, ''),
    () => rmSync(keyPath),
  ];
  for (const damage of damages) {
    damage();
    const store = createSecureStore({ directory });
    await expect(store.getItem('a')).rejects.toThrow();
    writeFileSync(itemsPath, sealed);
    writeFileSync(keyPath, key);
    expect(await store.getItem('a'), 'once it is whole again').toBe('kept');

    damage();
    const damagedBytes = readFileSync(itemsPath);
    const later = createSecureStore({ directory });
    await later.setItem('b', 'new', THIS_DEVICE);
    expect([await later.getItem('b'), await later.getItem('a')]).toEqual(['new', null]);
    const setAside = readdirSync(directory).filter((file) => file.startsWith('damaged '));
    expect(setAside.map((file) => readFileSync(join(directory, file)))).toEqual([damagedBytes]);
    rmSync(join(directory, setAside[0]!));
    writeFileSync(itemsPath, sealed);
    writeFileSync(keyPath, key);
  }
});

test('a failed write leaves the old item', async () => {
  const store = createSecureStore({ directory });
  await store.setItem('a', 'old', THIS_DEVICE);
  mkdirSync(join(directory, 'secure.bin.new'));
  await expect(store.setItem('a', 'new', THIS_DEVICE)).rejects.toThrow();
  for (const reader of [store, createSecureStore({ directory })])
    expect(await reader.getItem('a')).toBe('old');
});
