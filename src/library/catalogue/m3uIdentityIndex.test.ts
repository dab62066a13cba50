/*
 * Checks how the items of a playlist that is read again are matched with those published before,
 * and what is kept of the matches. Most tests commit one list, stage a second for the same
 * provider without committing it, and ask that session for aliases from old ids to new ones. Small
 * text notations stand for the lists, so that a case shows only what decides it. The last tests
 * cover the one-to-one filter, the aliases that wait after a commit, and the completeness of the
 * index.
 */
import { beforeEach, expect, test } from 'vitest';
import type { LibraryKind, M3UIdentityAlias } from '../libraryTypes';
import {
  filterSafeM3UIdentityAliases,
  type M3UIdentityEntry,
  resolveM3UIdentityAliases,
} from '../playlistChanges/m3uIdentityAliases';
import { listItemAliases } from '../playlistChanges/PlaylistChange';
import { beginProviderLibraryImport } from './importSession';
import { getProviderM3UIdentityIndexStatus } from './m3uIdentityIndex';
import { clearPendingM3UIdentityAliases, getPendingM3UIdentityAliases } from './pendingM3UIdentityAliases';
import { clearProviderLibraryDatabase } from './providerLibraryMaintenance';

// All tests share the provider "p", so a list committed by one would otherwise be the former list
// of the next.
beforeEach(clearProviderLibraryDatabase);

const alias = (oldItemId: string, newItemId: string): M3UIdentityAlias => ({
  providerId: 'p',
  section: 'live',
  oldItemId,
  newItemId,
});

/** "id locator signature", "-" for an empty part. */
function entries(...texts: string[]): M3UIdentityEntry[] {
  // Parts are split at single spaces, so none can contain one. "a - -" becomes the item "a" with
  // an empty locator and an empty signature.
  return texts.map((text) => {
    const [itemId = '', locator, metadataSignature] = text
      .split(' ')
      .map((part) => (part === '-' ? '' : part));
    return {
      section: 'live',
      identityKind: 'item',
      itemId,
      locator: locator ?? '',
      metadataSignature: metadataSignature ?? '',
    };
  });
}

/**
 * The session is returned uncommitted: the caller either publishes the list or compares it with
 * the one already published.
 */
async function stage(identities: M3UIdentityEntry[], section: LibraryKind = 'live') {
  const session = await beginProviderLibraryImport('p', { section, m3uIdentityMigration: true });
  // Several identities may belong to one item, but its channel is inserted once.
  const items = [...new Set(identities.map(({ itemId }) => itemId))];
  // These channels carry no identity of their own; it comes in a separate batch.
  await session.insertChannelsBatch(items.map((id) => ({ id, name: id, url: '' })));
  await session.insertM3UIdentityBatch(identities);
  return session;
}

// Where address and name disagree, the name wins. In "all are numbered anew", address 2 would lead
// from b to d, but the names lead from a to d and from b to e. Nothing is left for c and f, since
// neither the name nor the address of one occurs in the other list.
test.each([
  ['renamed', ['a addr old'], ['b addr new'], [alias('a', 'b')]],
  ['moved to another address', ['a addr1 name'], ['b addr2 name'], [alias('a', 'b')]],
  ['unchanged', ['a addr name'], ['a addr name'], []],
  ['two old items at one address', ['a addr x', 'b addr y'], ['c addr z'], []],
  ['the same, told apart by name', ['a addr x', 'b addr y'], ['c addr x'], [alias('a', 'c')]],
  ['the old item is still there', ['a addr x'], ['a other z', 'b addr x'], []],
  ['one old item became two', ['a addr name'], ['b addr x', 'c other name'], [alias('a', 'c')]],
  [
    'address and name point to different items',
    ['a addr x', 'b other name'],
    ['c addr name'],
    [alias('b', 'c')],
  ],
  [
    'all are numbered anew',
    ['a 1 one', 'b 2 two', 'c 3 three'],
    ['d 2 one', 'e 1 two', 'f 4 new'],
    [alias('a', 'd'), alias('b', 'e')],
  ],
  ['nothing to go by', ['a - -'], ['b - -'], []],
])('an item %s', async (_case, before, after, expected) => {
  // The former list has to be committed before the new one is staged, because the session compares
  // its rows with what is published.
  await (await stage(entries(...before))).commit();
  const session = await stage(entries(...after));
  expect(await session.getM3UIdentityAliases()).toEqual(expected);
  // The function gets the same lists in memory and has to agree with the session, down to the
  // order of the aliases.
  expect(resolveM3UIdentityAliases('p', entries(...before), entries(...after))).toEqual(expected);
});

/** "id name category guide-id address", the last one for each item by itself. */
function channels(...texts: string[]): M3UIdentityEntry[] {
  return texts.map((text) => {
    const [itemId = '', name = '', categoryId = '', guideId, address] = text.split(' ');
    const identity = { locator: `http://tv/${address}`, metadataSignature: `live|${guideId}|${categoryId}` };
    return { section: 'live', identityKind: 'item', itemId, name, categoryId, ...identity };
  });
}

// Each case sets a surer clue against a weaker one. In the first, b shares name and group with a,
// while c shares guide id, group and address, and b is taken. In "what a surer one has left", c
// takes a by name and group, so guide id and group lead from b to d. When addresses count anew,
// address 2 would lead from b to d, yet the names decide.
test.each([
  ['its name and group before its guide id', ['a A g 1 x'], ['b A g 2 y', 'c B g 1 x'], 'a>b'],
  ['its guide id and group before its address', ['a A g 1 x'], ['b B g 1 y', 'c C h 2 x'], 'a>b'],
  ['its address before its name alone', ['a A g 1 x'], ['b B h 2 x', 'c A i 3 y'], 'a>b'],
  ['its name alone', ['a A g 1 x'], ['b B h 2 z', 'c A i 3 y'], 'a>c'],
  ['what a surer one has left', ['a A g 1 x', 'b B g 1 y'], ['c A g 1 z', 'd C g 1 w'], 'a>c b>d'],
  [
    'addresses that count anew',
    ['a A g 1 1', 'b B g 2 2'],
    ['c N h 3 1', 'd A h 4 2', 'e B h 5 3'],
    'a>d b>e',
  ],
  ['its place among others of its name', ['a A g 1 x', 'b A g 1 y'], ['c A g 1 v', 'd A g 1 w'], 'a>c b>d'],
  ['no name at all', ['a Unknown g unknown x', 'b Unknown g unknown y'], ['c Unknown g unknown z'], ''],
])('a channel is found by %s', (_case, before, after, expected) => {
  const found = resolveM3UIdentityAliases('p', channels(...before), channels(...after));
  // The pairs are not sorted, so their order is checked as well.
  expect(found.map(({ oldItemId, newItemId }) => `${oldItemId}>${newItemId}`).join(' ')).toBe(expected);
});

/** Channels with one guide id in one group, each "name number"; a number is the channel's on its server. */
async function stageQualities(server: string, channels: string[]) {
  const session = await beginProviderLibraryImport('p', { section: 'live', m3uIdentityMigration: true });
  await session.insertChannelsBatch(
    channels.map((channel) => {
      const [name = '', number] = channel.split(' ');
      // All channels share one signature, so only the name and the number in the address can tell
      // them apart. The host differs between the lists, so no whole address occurs in both.
      const identity = { locator: `http://${server}/live/${number}`, metadataSignature: 'live|news.uk|uk' };
      return { id: `${server} ${channel}`, name, url: '', identity };
    }),
  );
  return session;
}

// FHD 2 has no counterpart in the first case and is left out. With two channels of one name, an
// equal number decides even if the order is reversed; if the numbers are new, the order decides.
test.each([
  ['in several qualities', ['HD 1', 'FHD 2', '4K 3'], ['4K 7', 'HD 8'], ['HD 1 > HD 8', '4K 3 > 4K 7']],
  ['listed twice', ['HD 1', 'HD 2'], ['HD 2', 'HD 1'], ['HD 1 > HD 1', 'HD 2 > HD 2']],
  ['listed twice, with new numbers', ['HD 1', 'HD 2'], ['HD 3', 'HD 4'], ['HD 1 > HD 3', 'HD 2 > HD 4']],
])('a channel %s is found on another server', async (_case, before, after, expected) => {
  await (await stageQualities('old', before)).commit();
  const aliases = listItemAliases(await (await stageQualities('new', after)).getM3UIdentityAliases());
  // The expected "HD 1 > HD 8" is turned into "old HD 1 > new HD 8". Both sides are sorted, so the
  // order of the aliases does not count here.
  expect(aliases.map(({ oldItemId, newItemId }) => `${oldItemId} > ${newItemId}`).sort()).toEqual(
    expected.map((pair) => `old ${pair.replace('> ', '> new ')}`).sort(),
  );
});

// Ids and addresses all differ between the two lists and only the names agree. Comparing each item
// with each other one would take 400 million steps, which the time limit is there to rule out.
test('a long list of which every item has moved is matched in a moment', async () => {
  const listAt = (server: string) =>
    entries(
      ...Array.from({ length: 20_000 }, (_, index) => `${server}${index} ${server}/${index} name${index}`),
    );
  await (await stage(listAt('a'))).commit();
  const session = await stage(listAt('b'));
  // The clock starts after staging, so only the matching is timed.
  const start = performance.now();
  expect(await session.getM3UIdentityAliases()).toHaveLength(20_000);
  expect(performance.now() - start).toBeLessThan(3000);
});

test('only aliases that lead one to one are kept, each once', () => {
  const otherProvider = { ...alias('a', 'c'), providerId: 'q' };
  const aliases = [
    alias('a', 'b'),
    alias('a', 'b'),
    otherProvider,
    alias('x', 'y'),
    alias('x', 'z'),
    alias('v', 'z'),
  ];
  // x leads to both y and z, so both its aliases go. The one from v goes too, because z is reached
  // from x as well. The alias from a to c stays beside the one from a to b, since it belongs to
  // another provider.
  expect(filterSafeM3UIdentityAliases(aliases)).toEqual([alias('a', 'b'), otherProvider]);
});

test('aliases wait from the publish until they are cleared', async () => {
  const identityAliases = [alias('a', 'b'), alias('c', 'd')];
  await (await stage(entries('b addr name'))).commit({ identityAliases });
  // The second commit brings the same aliases again, and each must still wait only once.
  await (await stage(entries('b addr name'))).commit({ identityAliases });
  expect(await getPendingM3UIdentityAliases()).toEqual(identityAliases);
  // Clearing an alias that is not waiting does no harm and leaves the others alone.
  await clearPendingM3UIdentityAliases([alias('a', 'b'), alias('never', 'there')]);
  expect(await getPendingM3UIdentityAliases()).toEqual([alias('c', 'd')]);
});

test('the index is complete when every item and episode has its entry', async () => {
  // Nothing is stored yet, so no item lacks an entry and all kinds count as complete.
  expect(await getProviderM3UIdentityIndexStatus('p', ['live', 'movie', 'series'])).toEqual({
    live: true,
    movie: true,
    series: true,
  });
  const live = await stage(entries('a addr name'));
  // This channel comes without an identity, which alone makes the live index incomplete.
  await live.insertChannelsBatch([{ id: 'unknown', name: 'x', url: '' }]);
  await live.commit();

  const series = await beginProviderLibraryImport('p', { section: 'series', m3uIdentityMigration: true });
  await series.insertSeriesBatch([{ id: 's', name: 'S', seasons: [] }]);
  const episode = { id: 'e', name: 'E', streamUrl: '', episodeNumber: 1 };
  // The series gets its entry below but this episode gets none, so the check of episodes has to
  // find the gap.
  await series.insertSeriesEpisodesBatch([{ seriesId: 's', seasonNumber: 1, episode }]);
  const identity = { section: 'series', locator: 'addr', metadataSignature: 'name' } as const;
  await series.insertM3UIdentityBatch([{ ...identity, identityKind: 'item', itemId: 's' }]);
  await series.commit();
  // Movies are not asked for and therefore stay true.
  expect(await getProviderM3UIdentityIndexStatus('p', ['live', 'series'])).toEqual({
    live: false,
    movie: true,
    series: false,
  });
});
