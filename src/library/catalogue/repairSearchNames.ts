import { LIBRARY_KINDS, LIBRARY_TABLES } from './libraryTables';
import { getProviderLibraryDatabase } from './providerLibraryDatabase';

/** Some milliseconds of work: an import that runs beside it waits no longer for its turn. */
const ROWS_AT_ONCE = 2_000;
/** The application id of a file that has been gone through; it is 0 in all others. */
const REPAIRED = 1;

/** Libraries of earlier versions know titles by a final "ς", which is searched as "σ" today. Runs once. */
export async function repairSearchNames(): Promise<void> {
  const db = await getProviderLibraryDatabase();
  const file = await db.first<{ application_id: number }>('PRAGMA application_id');
  if (file?.application_id === REPAIRED) return;
  for (const kind of LIBRARY_KINDS) {
    const { active } = LIBRARY_TABLES[kind];
    const lastOfNextRows = async (after: number) => {
      const sql = `SELECT max(id) AS last FROM (SELECT rowid AS id FROM ${active} WHERE rowid > ? ORDER BY rowid LIMIT ?)`;
      return (await db.first<{ last: number | null }>(sql, [after, ROWS_AT_ONCE]))?.last ?? null;
    };
    let done = 0;
    for (let last = await lastOfNextRows(done); last !== null; last = await lastOfNextRows(done)) {
      await db.run(
        `UPDATE ${active} SET search_name = replace(search_name, 'ς', 'σ')
         WHERE rowid > ? AND rowid <= ? AND instr(search_name, 'ς')`,
        [done, last],
      );
      done = last;
    }
  }
  await db.exec(`PRAGMA application_id = ${REPAIRED}`);
}
