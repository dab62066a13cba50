import { open, rename } from 'node:fs/promises';

/** Whatever happens, the file is the old one or the new one. */
export async function replaceFile(path: string, content: Buffer | string): Promise<void> {
  const draft = `${path}.new`;
  const file = await open(draft, 'w', 0o600);
  try {
    await file.writeFile(content);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(draft, path);
}
