/*
 * Checks that a film which vanishes from a playlist is remembered and recognised when it comes
 * back under another number or in another group. Cases are written as successive lists, each
 * published in full before the next is read, and the result names the matches of the last one. The
 * clock is set by hand, because how long a film was away matters too. The last tests cover the
 * limit on remembered titles and a disk that is nearly full.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SqlDatabase } from '../../native/sqlEngine';
import { listItemAliases } from '../playlistChanges/PlaylistChange';
import { resolveM3UItemIdentity } from '../playlistIdentity/m3uItemIdentities';
import { queryMovies } from './catalogueReads';
import { beginProviderLibraryImport } from './importSession';
import { MOST_REMEMBERED } from './missingM3UItems';
import { initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import { clearProviderLibraryDatabase, deleteProviderLibrary } from './providerLibraryMaintenance';
import * as rooms from './requireRoomForSection';

// Spying keeps the real functions at work, so that a single test can replace one call.
vi.mock('./requireRoomForSection', { spy: true });

const DAY = 24 * 3_600_000;

beforeEach(async () => {
  await clearProviderLibraryDatabase();
  // Only the date is faked; real timers keep running for asynchronous work. Starting at day 1,000
  // leaves room for a test to set the clock back.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000 * DAY });
});
afterEach(() => {
  vi.useRealTimers();
});

/** "1 Films Horror": number, group and name. */
function filmOf(text: string) {
  // The number ends the address and the group serves as category too, so a film can change its
  // number, group or name independently.
  const [number, group = '', name = ''] = text.split(' ');
  const streamUrl = `http://tv.example/movie/anna/secret/${number}`;
  const identity = resolveM3UItemIdentity({ url: streamUrl, name, group, mediaType: 'movie' });
  return { id: identity.id, name, streamUrl, group, categoryId: group, identity };
}

/** Publishes a list, and tells which films it has taken for which former ones. */
async function read(list: string): Promise<string> {
  const session = await beginProviderLibraryImport('tv', { section: 'movie', sourceType: 'm3u' });
  await session.insertMoviesBatch(list.split(', ').map(filmOf));
  // The aliases have to be asked for before the commit, which takes them along with the list.
  const identityAliases = await session.getM3UIdentityAliases();
  await session.commit({ identityAliases, m3uIdentityMigration: true });
  const db = await initializeProviderLibraryDatabase();
  // Emptied after each list, so that no alias from an earlier one is left when the next is read.
  await db.run('DELETE FROM provider_identity_aliases');
  return listItemAliases(identityAliases)
    .map(({ oldItemId, newItemId }) => `${texts.get(oldItemId)} is ${texts.get(newItemId)}`)
    .sort()
    .join(', ');
}
const texts = new Map<string, string>();
async function readAll(lists: string): Promise<string> {
  let found = '';
  for (const list of lists.split(' | ')) {
    // The id of each film is noted with its text before the list is read, because the result is
    // put into words by looking up both ids.
    for (const text of list.split(', ')) texts.set(filmOf(text).id, text);
    // Only the matches of the last list are returned; those of the lists before it go unchecked.
    found = await read(list);
  }
  return found;
}

const countMissing = async () =>
  (await initializeProviderLibraryDatabase()).first(
    'SELECT count(*) AS count FROM provider_missing_m3u_items',
  );

/**
 * These films stay in the list while others come and go, so it never becomes empty.
 */
const REST = '7 Films Drama, 8 Films Crime, 9 Kids Toons';

// In most cases the middle list lacks the film, so the last one can be matched only through what
// was remembered. With namesakes in two groups the group decides: the film in Films goes from 1 to
// 4 and the one in Kids from 2 to 3.
test.each([
  [
    'has another number',
    `1 Films Horror, ${REST} | ${REST} | 2 Films Horror, ${REST}`,
    '1 Films Horror is 2 Films Horror',
  ],
  [
    'stands in another group',
    `1 Films Horror, ${REST} | ${REST} | 1 New Horror, ${REST}`,
    '1 Films Horror is 1 New Horror',
  ],
  [
    'was away twice',
    `1 Films Horror, ${REST} | ${REST} | 2 Films Horror, ${REST} | ${REST} | ${REST} | 3 Films Horror, ${REST}`,
    '2 Films Horror is 3 Films Horror',
  ],
  [
    'was there as before meanwhile',
    `1 Films Horror, ${REST} | ${REST} | 1 Films Horror, ${REST} | ${REST} | 2 Films Horror, ${REST}`,
    '1 Films Horror is 2 Films Horror',
  ],
  [
    'has namesakes in other groups that were away, too',
    `1 Films Horror, 2 Kids Horror, ${REST} | ${REST} | 3 Kids Horror, 4 Films Horror, ${REST}`,
    '1 Films Horror is 4 Films Horror, 2 Kids Horror is 3 Kids Horror',
  ],
])('a title that comes back is known when it %s', async (_how, lists, found) => {
  expect(await readAll(lists)).toBe(found);
});

// A match must be beyond doubt on both sides: two missing films for one new title, or two new
// titles for one missing film, give none. Nor is the same number enough if the name differs, as
// with Horror and Terror.
test.each([
  [
    'has the name of one that is still there',
    `1 Films Horror, 2 Films Horror, ${REST} | 2 Films Horror, ${REST} | 2 Films Horror, 3 Films Horror, ${REST}`,
  ],
  ['may be either of two', `1 Films Horror, 2 Films Horror, ${REST} | ${REST} | 3 Films Horror, ${REST}`],
  ['comes with a namesake', `1 Films Horror, ${REST} | ${REST} | 2 Films Horror, 3 Films Horror, ${REST}`],
  ['has no name', `1 Films Unknown, ${REST} | ${REST} | 2 Films Unknown, ${REST}`],
  ['has another name', `1 Films Horror, ${REST} | ${REST} | 1 Films Terror, ${REST}`],
])('a new title takes over nothing when it %s', async (_how, lists) => {
  expect(await readAll(lists)).toBe('');
});

test('a title that has the name of a missing one from now on stays what it was', async () => {
  // Film 2 is renamed from Ferry to Horror while the missing film 1 was called Horror as well. The
  // published film with the same number goes first, and the missing one gets nothing.
  const lists = `1 Films Horror, 2 Films Ferry, ${REST} | 2 Films Ferry, ${REST} | 2 Films Horror, ${REST}`;
  expect(await readAll(lists)).toBe('2 Films Ferry is 2 Films Horror');
});

// The days count from the first list. An absence of 60 days is bridged if no other list came in
// between, but one of 30 days is not when a list was read on day 29. With -990 the clock stands at
// day 10 while the film goes missing.
test.each([
  ['weeks later, in the first list since', [0, 60], '1 Films Horror is 2 Films Horror'],
  ['after a list that came with the clock not set yet', [-990, 0], '1 Films Horror is 2 Films Horror'],
  ['weeks later, after other lists', [0, 29, 30], ''],
])('a title that comes back %s', async (_when, days, found) => {
  await readAll(`1 Films Horror, ${REST}`);
  // On each day but the last the list comes without the film.
  for (const day of days.slice(0, -1)) {
    vi.setSystemTime((1_000 + day) * DAY);
    await readAll(REST);
  }
  vi.setSystemTime((1_000 + days.at(-1)!) * DAY);
  expect(await readAll(`2 Films Horror, ${REST}`)).toBe(found);
});

test('the latest missing titles are remembered, and go with their provider', async () => {
  const db = await initializeProviderLibraryDatabase();
  // Fills the memory to its limit with other films of the same provider, so that the next missing
  // one is one too many.
  await db.run(
    `INSERT INTO provider_missing_m3u_items
     WITH RECURSIVE number (value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM number WHERE value < ?)
     SELECT 'tv', 'vod', 'item', value, 'Film ' || value, 'Films', ? FROM number`,
    [MOST_REMEMBERED, Date.now()],
  );
  await readAll(`1 Films Horror, ${REST} | ${REST}`);
  expect(await countMissing()).toEqual({ count: MOST_REMEMBERED });
  // The count has stayed at the limit, and this shows that the newly missing film was not the one
  // dropped.
  expect(await readAll(`2 Films Horror, ${REST}`)).toBe('1 Films Horror is 2 Films Horror');
  await deleteProviderLibrary('tv');
  expect(await countMissing()).toEqual({ count: 0 });
});

test('a list for which the disk has just room comes without a memory of what is missing', async () => {
  await readAll(`1 Films Horror, ${REST}`);
  // The real function is fetched past the mock, since the replacement below has to call it.
  const { requireRoomForSection: ask } = await vi.importActual<typeof rooms>('./requireRoomForSection');
  const hasRoom = vi.fn<SqlDatabase['hasRoom']>();
  // None for just any list, some for this one, and none for more.
  hasRoom.mockResolvedValueOnce(false).mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  // Replaces one call only: the real check runs, but gets its answers about free space from the
  // list above.
  vi.mocked(rooms.requireRoomForSection).mockImplementationOnce((transaction, ...rest) =>
    ask({ ...transaction, hasRoom }, ...rest),
  );
  await readAll(REST);
  // The first question is skipped. The second is about this list alone, the third about the list
  // together with the memory.
  const [, list = 0, withMemory = 0] = hasRoom.mock.calls.map(([bytes]) => bytes);
  expect(withMemory).toBeGreaterThan(list);
  // The list is published with its three films although the missing one could not be recorded.
  expect([await countMissing(), (await queryMovies('tv')).length]).toEqual([{ count: 0 }, 3]);
});
