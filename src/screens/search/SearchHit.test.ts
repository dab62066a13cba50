/*
 * Checks that hits from the search lead to the same favourites and the same playback as the
 * library items behind them. A channel, a film and a series are built from shared facts under one
 * provider, and a programme stands in as a hit on its channel.
 */
import { expect, test } from 'vitest';
import { favoriteOf } from '../../library/collections/favoriteOf';
import { sectionOfKind } from '../../library/keys/librarySection';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import { scopeProviderLibraryItem } from '../../library/scoping/scopeProviderLibraryItem';
import { toLibrarySearchResult } from '../../library/search/librarySearchResult';
import { buildSearchResultFavoriteItem, itemOfHit, toGuideHit } from './SearchHit';

const home = { id: 'tv', name: 'TV' };
/**
 * The same id and name for all three, so only the kind and its own fields tell them apart.
 */
const facts = { id: '7', name: 'Harbour', categoryId: 'coast', isAdult: false };
const channel = scopeProviderLibraryItem({ ...facts, url: 'http://tv/7', logo: 'harbour.png' }, home);
const movie = scopeProviderLibraryItem({ ...facts, streamUrl: 'http://tv/7.mkv', cover: 'ferry.png' }, home);
const series = scopeProviderLibraryItem({ ...facts, cover: 'tide.png', seasons: [] }, home);
const program = { id: 'p', channelId: 'harbour.tv', title: 'Otters', start: 1, end: 2 };

test.each([
  ['channel', 'live', channel, toLibrarySearchResult('live', channel, 'tv')],
  ['film', 'movie', movie, toLibrarySearchResult('movie', movie, 'tv')],
  ['series', 'series', series, toLibrarySearchResult('series', series, 'tv')],
  ['programme, as its channel,', 'live', channel, toGuideHit(program, channel)],
] as const)('a %s from the search becomes the favourite that its tab makes of it', (_, kind, item, hit) => {
  // The time of adding is compared by type only, because the two favourites are made one after the
  // other.
  expect(buildSearchResultFavoriteItem(hit)).toEqual({
    ...favoriteOf(item, sectionOfKind(kind)),
    addedAt: expect.any(Number),
  });
});

test('a programme from the search plays its channel', () => {
  // Taken out of the expected stream, since the one made from the hit does not carry it; toEqual
  // would report a defined value there as a difference.
  const { providerItemId: _, ...stream } = channelToPlaybackStream(channel);
  expect(channelToPlaybackStream(itemOfHit(toGuideHit(program, channel)))).toEqual(stream);
});
