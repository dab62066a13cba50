import { SEARCHED_AS } from '../normalizeProviderLibrarySearchText';
import { LIBRARY_KINDS, LIBRARY_TABLES } from './libraryTables';
import { getProviderLibraryDatabase } from './providerLibraryDatabase';

/** Some milliseconds of work: an import that runs beside it waits no longer for its turn. */
const ROWS_AT_ONCE = 2_000;
/** The application id of a file that has been gone through; it is 0 in all others. */
const REPAIRED = 2;

const ARABIC_MARKS = Array.from({ length: 0x65f - 0x64b + 1 }, (_, place) =>
  String.fromCharCode(0x64b + place),
);
const LETTERS = [...Object.entries(SEARCHED_AS), ...ARABIC_MARKS.map((mark) => [mark, ''])];
const REPAIRED_NAME = LETTERS.reduce(
  (name, [own, plain]) => `replace(${name}, '${own}', '${plain}')`,
  'search_name',
);
const IS_TO_REPAIR = `search_name GLOB '*[${LETTERS.map(([own]) => own).join('')}]*'`;

/** Libraries of earlier versions know titles by letters that are searched as others today. Runs once. */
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
        `UPDATE ${active} SET search_name = ${REPAIRED_NAME} WHERE rowid > ? AND rowid <= ? AND ${IS_TO_REPAIR}`,
        [done, last],
      );
      done = last;
    }
  }
  await db.exec(`PRAGMA application_id = ${REPAIRED}`);
}
