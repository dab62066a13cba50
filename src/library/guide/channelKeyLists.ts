import { chunkValues } from '../../core/database/chunkValues';
import { EPG_DB_CHANNEL_KEY_CHUNK_SIZE } from './epgLimits';

/** Each non-empty key once, in pieces that fit into one statement. */
export function chunkChannelKeys(keys: Iterable<string> = []): string[][] {
  const distinct = new Set(keys);
  distinct.delete('');
  return chunkValues([...distinct], EPG_DB_CHANNEL_KEY_CHUNK_SIZE);
}

export function placeholders(values: readonly unknown[]): string {
  return values.map(() => '?').join(', ');
}
