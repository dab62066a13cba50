import { expect, test } from 'vitest';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import { webCrypto } from '../../native/syncCrypto/webCrypto';
import { type DigestedSource, digestContent } from '../formats/contentDigest';
import type { ProviderSyncSource } from '../formats/ProviderSyncSource';
import { joinSources } from './joinSources';

/** What the cases are about, in few words. */
interface Content {
  providers?: string[];
  /** In the person's own order, should there be one. */
  favorites?: string[];
  isOrdered?: boolean;
  /** Titles with the hour at which they were watched last. */
  watched?: Record<string, number>;
  live?: object;
  userAgent?: string;
  shown?: string;
}

const idOf = (title: string) => (title.includes(':') ? title : `home:movie:${title}`);

function sourceOf({ providers = ['home'], favorites = [], isOrdered, watched = {}, ...rest }: Content) {
  const entryOf = (title: string) => ({ libraryKey: idOf(title), type: 'vod', name: title });
  return {
    profiles: providers.map((id) => ({ id, name: id, type: 'm3u', url: `http://${id}.example` })),
    currentProviderId: rest.shown ?? null,
    providerUserAgent: rest.userAgent ?? '',
    globalAdditionalEpgUrls: [],
    libraryCustomization: normalizeLibraryCustomizationState({
      profiles: rest.live && { home: { live: rest.live } },
      favoriteOrder: isOrdered ? favorites.map(idOf) : undefined,
    }),
    favorites: [...favorites]
      .sort()
      .map((title) => ({ ...entryOf(title), addedAt: -title.charCodeAt(0) }) as FavoriteItem),
    recentlyWatched: Object.entries(watched)
      .map(([title, lastWatchedAt]) => ({ ...entryOf(title), lastWatchedAt }) as RecentlyWatchedItem)
      .sort((one, other) => other.lastWatchedAt - one.lastWatchedAt),
  } as ProviderSyncSource;
}

async function digested(content: Content): Promise<DigestedSource> {
  const source = sourceOf(content);
  return { source, digests: await digestContent(source, webCrypto) };
}

test.each<[string, agreed: Content | undefined, here: Content, there: Content, joined: Content | null]>([
  [
    'films watched on both, the one at its newer place',
    { watched: { Old: 1, Both: 2 } },
    { watched: { Old: 1, Both: 5, Here: 4 } },
    { watched: { Old: 1, Both: 6, There: 3 } },
    { watched: { Old: 1, Both: 6, Here: 4, There: 3 } },
  ],
  [
    'a film that only one has gone on with, whose clock is behind',
    { watched: { Film: 9 } },
    { watched: { Film: 2 } },
    { watched: { Film: 9, Other: 8 } },
    { watched: { Film: 2, Other: 8 } },
  ],
  [
    'a film that one has removed, and one that the other has gone on with',
    { watched: { Gone: 1, Kept: 2, Other: 3 } },
    { watched: { Other: 3, New: 4 } },
    { watched: { Gone: 1, Kept: 5, Other: 3 } },
    { watched: { Kept: 5, Other: 3, New: 4 } },
  ],
  [
    'a cleared list, and what came after',
    { watched: { A: 1, B: 2 } },
    {},
    { watched: { A: 1, B: 2, C: 3 } },
    { watched: { C: 3 } },
  ],
  [
    'favourites added and removed on both',
    { favorites: ['a', 'b', 'c'] },
    { favorites: ['b', 'c', 'd'] },
    { favorites: ['a', 'b', 'e'] },
    { favorites: ['b', 'd', 'e'] },
  ],
  [
    'an order made anew on one, and a favourite added on the other',
    { favorites: ['a', 'b', 'c'], isOrdered: true },
    { favorites: ['c', 'a', 'b'], isOrdered: true },
    { favorites: ['a', 'c', 'd'], isOrdered: true },
    { favorites: ['c', 'a', 'd'], isOrdered: true },
  ],
  [
    'two orders',
    { favorites: ['a', 'b', 'c'], isOrdered: true },
    { favorites: ['c', 'a', 'b'], isOrdered: true },
    { favorites: ['b', 'a', 'c'], isOrdered: true },
    null,
  ],
  [
    'channels hidden, shown again, locked and matched on both',
    { live: { hiddenItemIds: ['1', '2'], epgChannelIdByItemId: { 1: 'one' } } },
    { live: { hiddenItemIds: ['2', '3'], epgChannelIdByItemId: { 1: 'one', 2: 'two' } } },
    { live: { hiddenItemIds: ['1', '2'], adultProtectedItemIds: ['4'] } },
    { live: { hiddenItemIds: ['2', '3'], adultProtectedItemIds: ['4'], epgChannelIdByItemId: { 2: 'two' } } },
  ],
  [
    'the first order of categories, and the first hidden channel',
    {},
    { live: { hiddenItemIds: ['1'] } },
    { live: { categoryOrder: ['b', 'a'] } },
    { live: { hiddenItemIds: ['1'], categoryOrder: ['b', 'a'] } },
  ],
  [
    'two orders of the same categories',
    { live: { categoryOrder: ['a', 'b', 'c'] } },
    { live: { categoryOrder: ['b', 'a', 'c'] } },
    { live: { categoryOrder: ['c', 'a', 'b'] } },
    null,
  ],
  [
    'a provider that one has removed, with all that the other has done in it',
    { providers: ['home', 'club'], shown: 'club' },
    {
      providers: ['home', 'club'],
      shown: 'club',
      favorites: ['club:movie:1', 'a'],
      watched: { 'club:movie:2': 1 },
    },
    { providers: ['home'], shown: 'home' },
    { providers: ['home'], shown: 'home', favorites: ['a'] },
  ],
  [
    'a provider added here, while the other shows its own',
    { shown: 'home' },
    { providers: ['home', 'club'], shown: 'club' },
    { shown: 'home', favorites: ['a'] },
    { providers: ['home', 'club'], shown: 'club', favorites: ['a'] },
  ],
  ['two lists of providers', {}, { providers: ['home', 'a'] }, { providers: ['home', 'b'] }, null],
  ['two user agents', { userAgent: 'a' }, { userAgent: 'b' }, { userAgent: 'c' }, null],
  [
    'an agreement of an earlier version: nothing goes',
    undefined,
    { favorites: ['a'], watched: { Here: 1 } },
    { favorites: ['b'], watched: { There: 2 } },
    { favorites: ['a', 'b'], watched: { Here: 1, There: 2 } },
  ],
  ['the same with two lists of providers', undefined, { providers: ['a'] }, { providers: ['b'] }, null],
])('joins %s', async (_, agreed, here, there, joined) => {
  const agreement = agreed ? (await digested(agreed)).digests : {};
  const result = joinSources(agreement, await digested(here), await digested(there));
  expect(result).toEqual(joined && sourceOf(joined));
});
