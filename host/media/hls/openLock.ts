import { createDecipheriv } from 'node:crypto';
import type { ProviderAnswer } from '../ProviderAnswer';
import { readWebAddress } from '../readWebAddress';
import type { PieceLock } from './readPlaylist';

const KEY_BYTES = 16;

/**
 * Fetches the key of a piece. What it gives opens the beginning of the piece, as far as its bytes are there. Null where
 * the key cannot be had: players may be told why.
 */
export async function openLock(
  { key: address, start }: PieceLock,
  number: number,
  base: URL,
  ask: (url: URL) => Promise<ProviderAnswer>,
): Promise<((bytes: Buffer) => Buffer) | null> {
  const url = readWebAddress(address, base);
  const answer = url && (await ask(url).catch(() => null));
  const key = await answer?.look(KEY_BYTES);
  if (!key || key.length < KEY_BYTES) return null;
  const first = (start?.slice('0x'.length) ?? number.toString(16)).padStart(2 * KEY_BYTES, '0');
  return (bytes) =>
    createDecipheriv('aes-128-cbc', key.subarray(0, KEY_BYTES), Buffer.from(first, 'hex'))
      .setAutoPadding(false)
      .update(bytes.subarray(0, bytes.length - (bytes.length % KEY_BYTES)));
}
