import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';

export interface RowsToMeasure {
  /** What stands behind FROM. */
  from: string;
  values?: SqlValue[];
  /** The texts, each as often as the table and its indexes will hold it. */
  texts: readonly string[];
  /** All else: numbers, lengths, and what is the same in each row. */
  bytesPerRow: number;
}

/** The bytes that rows will take where they are copied to. */
export async function measureRows(
  db: SqlDatabase,
  { from, values, texts, bytesPerRow }: RowsToMeasure,
): Promise<{ count: number; bytes: number }> {
  const lengths = texts.map((column) => `coalesce(octet_length(${column}), 0)`).join(' + ');
  const rows = await db.first<{ count: number; bytes: number }>(
    `SELECT count(*) AS count, total(${lengths}) + count(*) * ${bytesPerRow} AS bytes FROM ${from}`,
    values,
  );
  return rows ?? { count: 0, bytes: 0 };
}
