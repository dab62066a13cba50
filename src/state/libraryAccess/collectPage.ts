import { PROVIDER_LIBRARY_ACCESS_MAX_LIMIT } from './providerLibraryPage';

export type PageReader<T> = (offset: number, limit: number) => Promise<T[]>;

/** The first so many items to show come from the first so many rows. */
export interface PageMark {
  items: number;
  rows: number;
}

/**
 * Reads rows and leaves out those that `pick` drops, until the page is full. It begins at the last mark before the
 * page and adds marks for the next one.
 */
export async function collectPage<T>({
  readRows,
  pick,
  marks,
  offset,
  limit,
}: {
  readRows: PageReader<T>;
  pick(row: T): T | null;
  marks: PageMark[];
  offset: number;
  limit: number;
}): Promise<T[]> {
  const end = { ...marks.findLast(({ items }) => items <= offset)! };
  const page: T[] = [];
  // Where much is left out, many small reads would take longer than the rows that they save.
  let count = Math.min(offset + limit - end.items, PROVIDER_LIBRARY_ACCESS_MAX_LIMIT);
  for (;;) {
    const rows = await readRows(end.rows, count);
    for (const row of rows) {
      if (page.length === limit) break;
      end.rows += 1;
      const item = pick(row);
      if (item === null) continue;
      end.items += 1;
      if (end.items > offset) page.push(item);
    }
    if (end.rows > marks.at(-1)!.rows) marks.push({ ...end });
    if (page.length === limit || rows.length < count) return page;
    count = Math.min(count * 2, PROVIDER_LIBRARY_ACCESS_MAX_LIMIT);
  }
}
