import { fileStore } from './fileStore';

const CHUNK = 1 << 20;

async function readFile(uri: string): Promise<File> {
  const source = await fileStore.open(uri);
  const parts: BlobPart[] = [];
  try {
    for (;;) {
      const bytes = await source.read(CHUNK);
      if (!bytes.length) break;
      parts.push(bytes as Uint8Array<ArrayBuffer>);
    }
  } finally {
    await source.close();
  }
  const name = decodeURIComponent(uri.slice(uri.lastIndexOf('/') + 1));
  return new File(parts, name, { type: name.endsWith('.json') ? 'application/json' : 'text/plain' });
}

/** The system's share sheet. Load it on demand; a device without one is not available. */
export const share = {
  async isAvailable(): Promise<boolean> {
    return navigator.canShare?.({ files: [new File([], 'a.txt', { type: 'text/plain' })] }) === true;
  },
  async shareFile(uri: string): Promise<void> {
    await navigator.share({ files: [await readFile(uri)] });
  },
};
