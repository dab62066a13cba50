import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdir, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { SecureAccess, SecureStore } from '../../src/native/secureStore';
import { replaceFile } from '../files/replaceFile';
import { inCallOrder } from '../inCallOrder';

type Items = Map<string, { text: string; access: SecureAccess }>;

interface Loaded {
  items: Items;
  key: Buffer | null;
}

class DamagedStoreError extends Error {}

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

function encrypt(text: string, key: Buffer): Buffer {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, key, nonce);
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
}

function decrypt(file: Buffer, key: Buffer): string {
  const decipher = createDecipheriv(CIPHER, key, file.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES });
  decipher.setAuthTag(file.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
  return Buffer.concat([decipher.update(file.subarray(NONCE_BYTES + TAG_BYTES)), decipher.final()]).toString(
    'utf8',
  );
}

async function readIfThere(path: string): Promise<Buffer | null> {
  try {
    return await readFile(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

/** All items in one encrypted file, its key in a second one, both for their owner only. */
export function createSecureStore({ directory }: { directory: string }): SecureStore {
  const itemsPath = join(directory, 'secure.bin');
  const keyPath = join(directory, 'secure.key');
  const inOrder = inCallOrder();
  let loaded: Loaded | null = null;

  /** A damaged file must not read as an empty one: credentials would seem never to have been set. */
  async function load(): Promise<Loaded> {
    if (loaded) return loaded;
    const [sealed, key] = await Promise.all([readIfThere(itemsPath), readIfThere(keyPath)]);
    try {
      loaded = { items: new Map(sealed ? JSON.parse(decrypt(sealed, key ?? Buffer.alloc(0))) : []), key };
      return loaded;
    } catch (cause) {
      throw new DamagedStoreError(
        key ? 'The secure store is damaged' : 'The key of the secure store is missing',
        {
          cause,
        },
      );
    }
  }

  /** Of a damaged file nobody can read the items any more, and people must be able to give their logins anew. */
  async function loadToChange(): Promise<Loaded> {
    try {
      return await load();
    } catch (error) {
      if (!(error instanceof DamagedStoreError)) throw error;
      const setAside = `damaged ${new Date().toISOString().replaceAll(':', '-')} secure.bin`;
      await rename(itemsPath, join(directory, setAside));
      return load();
    }
  }

  async function change(edit: (items: Items) => void): Promise<void> {
    const { items, key: oldKey } = await loadToChange();
    const changed: Items = new Map(items);
    edit(changed);
    let key = oldKey;
    if (!key) {
      key = randomBytes(KEY_BYTES);
      await mkdir(directory, { recursive: true, mode: 0o700 });
      await replaceFile(keyPath, key);
    }
    await replaceFile(itemsPath, encrypt(JSON.stringify([...changed]), key));
    loaded = { items: changed, key };
  }

  return {
    getItem: (key) => inOrder(async () => (await load()).items.get(key)?.text ?? null),
    setItem: (key, text, access) => inOrder(() => change((items) => items.set(key, { text, access }))),
    deleteItem: (key) =>
      inOrder(async () => {
        if ((await loadToChange()).items.has(key)) await change((items) => items.delete(key));
      }),
  };
}
