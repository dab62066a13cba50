export const ROW_COUNT = 300_000;
export const ROWS_PER_STATEMENT = 500;

export const TABLE = `CREATE TABLE items (id INTEGER PRIMARY KEY, provider TEXT, category INTEGER, name TEXT,
  address TEXT, logo TEXT, position INTEGER, added REAL, adult INTEGER)`;
export const INSERT = `INSERT INTO items VALUES ${Array(ROWS_PER_STATEMENT).fill('(?,?,?,?,?,?,?,?,?)').join()}`;

/** The values of each statement: rows such as a provider's catalogue has them. */
export function importedRows(): (string | number | null)[][] {
  return Array.from({ length: ROW_COUNT / ROWS_PER_STATEMENT }, (_, statement) =>
    Array.from({ length: ROWS_PER_STATEMENT }, (_, row) => {
      const id = statement * ROWS_PER_STATEMENT + row + 1;
      return [
        id,
        'provider-1',
        id % 400,
        `The long evening of number ${id} (2019)`,
        `http://provider.example/movie/user/password/${id}.mkv`,
        `http://pictures.example/posters/w500/${id}.jpg`,
        row,
        1_700_000_000.5 + id,
        id % 50 === 0 ? 1 : null,
      ];
    }).flat(),
  );
}
