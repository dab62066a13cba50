export type PageReader<T> = (offset: number, limit: number) => Promise<T[]>;

/** The first so many items to show come from the first so many rows. */
export interface PageMark {
  items: number;
  rows: number;
}

/** Reads rows from a mark on and leaves out those that `pick` drops, until the page is full. */
export async function collectPage<T>({
  readRows,
  rowsPerRead,
  pick,
  from,
  offset,
  limit,
}: {
  readRows: PageReader<T>;
  rowsPerRead: number;
  pick(row: T): T | null;
  from: PageMark;
  offset: number;
  limit: number;
}): Promise<{ page: T[]; end: PageMark }> {
  const end = { ...from };
  const page: T[] = [];
  for (;;) {
    const rows = await readRows(end.rows, rowsPerRead);
    for (const row of rows) {
      end.rows += 1;
      const item = pick(row);
      if (item === null) continue;
      end.items += 1;
      if (end.items > offset) page.push(item);
      if (page.length === limit) return { page, end };
    }
    if (rows.length < rowsPerRead) return { page, end };
  }
}
