import { join } from 'node:path';
import Database from 'better-sqlite3';
import { createEpgIndexSql, type EpgIndex } from '../../src/library/guide/epgSchema';

const DAY_MS = 86_400_000;
const LENGTH_MS = 2 * 3_600_000;
const PER_WEEK = (7 * DAY_MS) / LENGTH_MS;
const INDEXES: EpgIndex[] = [
  'idx_epg_programs_lookup',
  'idx_epg_programs_time',
  'idx_epg_programs_expiry',
  'idx_epg_programs_search',
];

const startOfGuide = () => Math.floor(Date.now() / DAY_MS) * DAY_MS - DAY_MS;

/** What is on at a time, on every channel. */
export const titleAt = (timeMs: number) => `Programme ${Math.floor((timeMs - startOfGuide()) / LENGTH_MS)}.`;

/**
 * Gives the channels of the provider "tv" programmes for seven days, from yesterday on. They are written into the
 * database: no guide document may be so long.
 */
export function storeWeekOfGuide(dataDirectory: string, channelKeys: readonly string[]): void {
  const database = new Database(join(dataDirectory, 'databases', 'velmora_epg_v4.db'));
  database.exec(INDEXES.map((name) => `DROP INDEX ${name};`).join('\n'));
  const start = startOfGuide();
  database
    .prepare(
      `WITH RECURSIVE places (place) AS (SELECT 0 UNION ALL SELECT place + 1 FROM places WHERE place < ${PER_WEEK - 1})
      INSERT INTO epg_programs
      SELECT 'tv', value, @start + place * ${LENGTH_MS}, @start + (place + 1) * ${LENGTH_MS},
        value || '_' || place, 'Programme ' || place || '.', 'programme ' || place, NULL, @start + 30 * ${DAY_MS}
      FROM json_each(@keys), places`,
    )
    .run({ start, keys: JSON.stringify([...channelKeys].sort()) });
  database.exec(INDEXES.map(createEpgIndexSql).join('\n'));
  database.close();
}
