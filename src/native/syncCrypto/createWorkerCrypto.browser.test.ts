import { afterEach, expect, test, vi } from 'vitest';
import { createWorkerCrypto } from './createWorkerCrypto';

afterEach(() => {
  vi.unstubAllGlobals();
});

/** One whose file is gone from the host. */
class BrokenWorker {
  onerror?: () => void;
  constructor() {
    setTimeout(() => this.onerror?.());
  }
}

test.each([
  ['a thread of its own', null],
  ['the page, when there is no thread', BrokenWorker],
])('what is encrypted in %s opens with its key alone', async (_, worker) => {
  if (worker) vi.stubGlobal('Worker', worker);
  const crypto = createWorkerCrypto();
  const key = 'ab'.repeat(32);
  const plaintext = `Αθήνα ${'9'.repeat(100_000)}`;
  const sealed = await crypto.encrypt({ key, plaintext, additionalData: 'revision 1' });
  const open = (changed: object) =>
    crypto.decrypt({ key, additionalData: 'revision 1', ...sealed, ...changed });
  expect(await open({})).toBe(plaintext);
  await expect(open({ key: 'ac'.repeat(32) })).rejects.toThrow();
  await expect(open({ additionalData: 'revision 2' })).rejects.toThrow();
  const digest = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad';
  expect(await crypto.digest('abc')).toBe(digest);
  expect(await crypto.digest(['a', 'bc'])).toBe(digest);
});
