import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';

const IMPORT_TABLE = /^epg_import_[a-z0-9_]+$/;

export function newImportTable(): string {
  return `epg_import_${Date.now()}_${Math.random().toString(36).slice(2)}`;
}

export async function listImportTables(db: SqlDatabase): Promise<string[]> {
  const tables = await db.all<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name GLOB 'epg_import_*'",
  );
  return tables.map(({ name }) => name).filter((name) => IMPORT_TABLE.test(name));
}

/**
 * The imported copy of a guide document stays in the table that its import has filled, and a publication is made from
 * there: so each programme is written twice, not three times. The copy's revision names its table.
 */
export async function listSourceTables(
  db: SqlDatabase,
  condition = 'TRUE',
  values: SqlValue[] = [],
): Promise<string[]> {
  const sources = await db.all<{ revision: string }>(
    `SELECT revision FROM epg_http_validators WHERE ${condition}`,
    values,
  );
  const revisions = new Set(sources.map(({ revision }) => revision));
  // What a portal or a batch sent is published at once: its revision names no table any more.
  return (await listImportTables(db)).filter((name) => revisions.has(name));
}

export async function dropSourceTables(
  db: SqlDatabase,
  condition?: string,
  values?: SqlValue[],
): Promise<void> {
  for (const table of await listSourceTables(db, condition, values)) await db.run(`DROP TABLE ${table}`);
}
