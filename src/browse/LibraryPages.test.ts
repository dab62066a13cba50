/*
 * Tests how `LibraryPages` reads, refreshes and drops answers, and how category groups get their
 * titles. `openCategory` opens pages of two items over a plain array that is sliced anew on each
 * read, so a test changes the library by changing that array. Items are named by their first
 * index, which makes a shifted offset visible in the expected keys.
 */
import { expect, test } from 'vitest';
import type { NamedLibraryCategory } from '../state/libraryAccess/listNamedCategories';
import { LibraryPages, type ReadPage } from './LibraryPages';
import { buildProviderLibraryDataGroups } from './libraryGroups';

const query = { categoryId: 'news', providerId: 'tv', includeAdult: false };
const keysOf = (pages: LibraryPages<{ libraryKey: string }>) =>
  pages.published.get().items.map(({ libraryKey }) => libraryKey);
/**
 * A timer fires after the waiting promise callbacks, so the first page is in by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/** A category whose items can change under the reader. */
function openCategory(count: number) {
  const library = Array.from({ length: count }, (_, index) => ({ libraryKey: `${index}` }));
  const asked: string[] = [];
  const read: ReadPage<{ libraryKey: string }> = async ({ limit, offset, categoryId }) => {
    asked.push(`${categoryId} ${offset}+${limit}`);
    // Emptying the array is how a test makes reading fail.
    if (library.length === 0) throw new Error('gone');
    return library.slice(offset, offset + limit);
  };
  const pages = new LibraryPages<{ libraryKey: string }>(2);
  pages.open(query, read);
  return { library, asked, read, pages };
}

test('pages follow each other until a short one', async () => {
  const { pages, asked } = openCategory(5);
  await settled();
  expect(pages.published.get()).toMatchObject({ hasMore: true, isLoadingInitialPage: false, query });
  // The second call finds `isLoadingMore` already set and returns, so offset 2 is asked for once.
  await Promise.all([pages.loadMore(), pages.loadMore()]);
  await pages.loadMore();
  // The page before brought one item where two were asked for, so nothing more is read.
  await pages.loadMore();
  expect([keysOf(pages), asked]).toEqual([
    ['0', '1', '2', '3', '4'],
    ['news 0+2', 'news 2+2', 'news 4+2'],
  ]);
});

test('a changed library keeps the list until as much has been read again, also when that fails', async () => {
  const { pages, library } = openCategory(5);
  await settled();
  await pages.loadMore();
  // Every later item moves one offset down: offset 0 now holds '1'.
  library.shift();
  const refreshed = pages.refresh();
  expect(keysOf(pages)).toEqual(['0', '1', '2', '3']);
  await refreshed;
  expect(keysOf(pages)).toEqual(['1', '2', '3', '4']);
  library.length = 0;
  await pages.refresh();
  expect([keysOf(pages), pages.published.get().error?.message]).toEqual([['1', '2', '3', '4'], 'gone']);
  // Unlike a refresh, a reload that fails leaves the list empty.
  await pages.reload();
  expect(keysOf(pages)).toEqual([]);
});

test('a library that changes while more is read keeps back neither its change nor the next page', async () => {
  const { pages, library } = openCategory(9);
  await settled();
  const more = pages.loadMore();
  library.shift();
  // Two items shown and two on their way make the refresh read four: '1' to '4'. The answer to
  // `loadMore` is older by then and is dropped.
  await Promise.all([more, pages.refresh()]);
  expect(keysOf(pages)).toEqual(['1', '2', '3', '4']);
  library.shift();
  const refreshed = pages.refresh();
  // Here `loadMore` comes during a refresh and starts it over with room for one more page: 4 + 2 =
  // 6 items, '2' to '7'.
  await Promise.all([refreshed, pages.loadMore()]);
  expect(keysOf(pages)).toEqual(['2', '3', '4', '5', '6', '7']);
});

test('an answer that comes after another category was opened changes nothing', async () => {
  const { pages, read } = openCategory(3);
  // The first page of 'news' is still on its way here, and its answer must not show up under
  // 'sport'.
  pages.open({ ...query, categoryId: 'sport' }, read);
  expect(keysOf(pages)).toEqual([]);
  await settled();
  expect(pages.published.get().query?.categoryId).toBe('sport');
  pages.open(null, read);
  expect(pages.published.get()).toMatchObject({ items: [], query: null, isLoadingInitialPage: false });
});

test('categories of one name are told apart by their providers', () => {
  const category = (providerId: string, providerName: string, categoryId: string, name = 'Movies') =>
    ({ providerId, providerName, categoryId, name, count: 1, isAdult: false }) as NamedLibraryCategory;
  // Providers 1 and 2 are both called A, so the second gets a number. The two equal entries of
  // provider 3 become one group, and Kids needs no provider because its name occurs once.
  const groups = buildProviderLibraryDataGroups('movie', [
    category('1', 'A', '7'),
    category('2', 'A', '7'),
    category('3', 'B', '7'),
    category('3', 'B', '7'),
    category('3', 'B', '8', 'Kids'),
  ]);
  expect(groups.map(({ title }) => title)).toEqual(['Movies · A', 'Movies · A 2', 'Movies · B', 'Kids']);
});
