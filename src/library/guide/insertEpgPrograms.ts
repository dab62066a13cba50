import { chunkValues } from '../../core/database/chunkValues';
import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';
import type { EpgProgram } from '../epgTypes';
import { normalizeProviderLibrarySearchText } from '../normalizeProviderLibrarySearchText';

const COLUMNS =
  'provider_id, channel_key, start, end, program_id, title, search_title, description, expires_at';
export const EPG_DB_INSERT_COLUMNS_PER_ROW = 9;
export const EPG_DB_INSERT_ROWS_PER_STATEMENT = 100;
export const EPG_DB_MAX_INSERT_ROWS_PER_STATEMENT = 500;
/** An engine that takes fewer values than this may count them in some other way as well. */
const LEAST_VARIABLES = 2000;

/** How many rows fit into one INSERT of an engine that binds at most `variableLimit` values. */
export function getEpgInsertRowsPerStatement(variableLimit?: number): number {
  const variables = Math.floor(variableLimit ?? 0);
  if (!(variables >= LEAST_VARIABLES)) return EPG_DB_INSERT_ROWS_PER_STATEMENT;
  return Math.min(
    EPG_DB_MAX_INSERT_ROWS_PER_STATEMENT,
    Math.floor(variables / EPG_DB_INSERT_COLUMNS_PER_ROW),
  );
}

async function readVariableLimit(db: SqlDatabase): Promise<number | undefined> {
  const options = await db.all<{ compile_options: string }>('PRAGMA compile_options');
  for (const { compile_options: option } of options) {
    const limit = /^MAX_VARIABLE_NUMBER=(\d+)$/.exec(option)?.[1];
    if (limit) return Number(limit);
  }
  return undefined;
}

let rowsPerStatement: Promise<number> | undefined;

/** The engine is the same for every connection, so the first one that asks answers for all. */
export function resolveEpgInsertRows(db: SqlDatabase): Promise<number> {
  rowsPerStatement ??= readVariableLimit(db).then(
    getEpgInsertRowsPerStatement,
    () => EPG_DB_INSERT_ROWS_PER_STATEMENT,
  );
  return rowsPerStatement;
}

/** Provider and expiry, the same for all rows, go in once: with them each row would be half as long again. */
export function buildEpgProgramInsertSql(rowCount: number, table = 'epg_programs'): string {
  if (!Number.isInteger(rowCount) || rowCount < 1) throw new Error('EPG insert row count must be positive');
  const rows = Array(rowCount).fill('(?,?,?,?,?,?,?)').join();
  return `WITH common(provider_id, expires_at) AS (VALUES (?, ?)), programs AS (VALUES ${rows})
    INSERT OR REPLACE INTO ${table} (${COLUMNS})
    SELECT common.provider_id, programs.*, common.expires_at FROM common CROSS JOIN programs`;
}

export function buildEpgProgramInsertParams(
  providerId: string,
  programs: readonly EpgProgram[],
  expiresAt: number,
): SqlValue[] {
  const values: SqlValue[] = [providerId, expiresAt];
  for (const { channelId, start, end, id, title, description } of programs) {
    const searchTitle = normalizeProviderLibrarySearchText(title);
    values.push(channelId, start, end, id, title, searchTitle, description ?? null);
  }
  return values;
}

export interface EpgInsertTarget {
  table?: string;
  providerId: string;
  expiresAt: number;
  rowsPerStatement: number;
}

/** Writes programmes that are already in their stored form; `afterStatement` may throw to stop. */
export async function insertEpgPrograms(
  db: SqlDatabase,
  { table, providerId, expiresAt, rowsPerStatement }: EpgInsertTarget,
  programs: readonly EpgProgram[],
  afterStatement: () => void,
): Promise<void> {
  for (const rows of chunkValues(programs, rowsPerStatement)) {
    await db.run(
      buildEpgProgramInsertSql(rows.length, table),
      buildEpgProgramInsertParams(providerId, rows, expiresAt),
    );
    afterStatement();
  }
}
