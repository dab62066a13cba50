import type { SqlDatabase } from '../../native/sqlEngine';

/** An index has new rows all over it, so that it is written whole, with the rows of others. */
const BYTES_PER_OTHER_ROW = 150;

interface Copy {
  /** Of the new rows. */
  bytes: number;
  count: number;
  /** The rows that go with the same step, which are as long. */
  replaced: number;
  ofOthers: number;
}

/** For a statement that copies a whole list: by itself, it would find out too late that the disk is full. */
export async function requireRoom(
  db: SqlDatabase,
  { bytes, count, replaced, ofOthers }: Copy,
): Promise<void> {
  const added = count > replaced ? bytes * (1 - replaced / count) : 0;
  if (await db.hasRoom(bytes + ofOthers * BYTES_PER_OTHER_ROW, added)) return;
  throw Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
}
