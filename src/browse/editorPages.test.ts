import { expect, test } from 'vitest';
import type { LibraryEditorPage } from '../library/editor/libraryEditorTypes';
import { findLibraryRow, nextLibraryOffset } from './editorPages';

const SCOPE = { kind: 'favorites' } as const;
const rowsFrom = (offset: number, count: number) =>
  Array.from({ length: count }, (_, index) => ({ key: `${offset + index}`, title: '' }));
const page = (changes: Partial<LibraryEditorPage>): LibraryEditorPage => ({
  revision: 1,
  total: 250,
  rows: rowsFrom(0, 100),
  nextOffset: 100,
  ...changes,
});

test.each([
  [page({}), 0, 100],
  [page({ nextOffset: null }), 0, null],
  [page({ rows: [] }), 0, null],
  [page({ nextOffset: 2.5 }), 0, null],
  [page({}), 100, null],
  [page({ total: 100 }), 0, null],
])('the next page after %# begins where there is more to come', (given, offset, next) => {
  expect(nextLibraryOffset(given, offset)).toBe(next);
});

test('a row is looked for up to the last page, while the library stays as it is', async () => {
  const reads: number[] = [];
  let revision = 1;
  const readPage = async (_scope: object, offset = 0, size = 0) => {
    reads.push(offset);
    const count = Math.min(size, 250 - offset);
    return page({
      revision,
      rows: rowsFrom(offset, count),
      nextOffset: offset + size < 250 ? offset + size : null,
    });
  };
  const find = (key: string, isCurrent = () => true) => findLibraryRow(readPage, SCOPE, key, 1, isCurrent);
  expect(await find('230')).toEqual({ key: '230', title: '', index: 230, total: 250 });
  expect(reads).toEqual([0, 100, 200]);
  expect(await find('none')).toBeNull();
  expect(await find('230', () => reads.length < 8)).toBeNull();
  revision = 2;
  expect(await find('0')).toBeNull();
});
