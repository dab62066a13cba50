import type { SqlDatabase } from '../../native/sqlEngine';

/** An index has new rows all over it, so that it is written whole, with the rows of others. */
const BYTES_PER_OTHER_ROW = 150;

export interface Copy {
  /** Of the new rows. */
  bytes: number;
  count: number;
  /** The rows that go with the same step, which are as long. */
  replaced: number;
  ofOthers: number;
}

/** What the new rows take more than those that they replace. */
export const addedBytes = ({ bytes, count, replaced }: Copy): number =>
  count > replaced ? bytes * (1 - replaced / count) : 0;

export function hasRoomForCopy(db: SqlDatabase, copy: Copy): Promise<boolean> {
  return db.hasRoom(copy.bytes + copy.ofOthers * BYTES_PER_OTHER_ROW, addedBytes(copy), true);
}

/** For a statement that copies a whole list: by itself, it would find out too late that the disk is full. */
export async function requireRoom(db: SqlDatabase, copy: Copy): Promise<void> {
  if (await hasRoomForCopy(db, copy)) return;
  throw Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
}
