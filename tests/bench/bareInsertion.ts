import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { buildItemRow } from '../../src/library/catalogue/itemRows';
import { ITEM_COLUMNS } from '../../src/library/catalogue/libraryTables';
import { PROVIDER_LIBRARY_SCHEMA } from '../../src/library/catalogue/schema';
import type { LibraryChannel } from '../../src/library/libraryTypes';

/**
 * The floor for every import: milliseconds that SQLite alone takes, in one process and one transaction, to insert
 * the channels' finished rows into the published table with all its indexes.
 */
export function bareInsertion(channels: readonly LibraryChannel[]): number {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-floor-'));
  const database = new Database(join(directory, 'floor.db'));
  try {
    database.exec(`PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; ${PROVIDER_LIBRARY_SCHEMA}`);
    const width = Object.keys(ITEM_COLUMNS.live).length + 1;
    const insert = database.prepare(
      `INSERT INTO provider_channels VALUES (${Array(width).fill('?').join()})`,
    );
    const rows = channels.map((channel, index) => ['provider', ...buildItemRow('live', channel, index)]);
    const start = performance.now();
    database.exec('BEGIN IMMEDIATE');
    for (const row of rows) insert.run(row);
    database.exec('COMMIT');
    return performance.now() - start;
  } finally {
    database.close();
    rmSync(directory, { recursive: true });
  }
}
