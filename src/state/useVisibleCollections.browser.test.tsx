import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { createPublishedValue } from '../core/publishedValue';
import type { FavoriteItem, RecentlyWatchedItem } from '../library/collectionTypes';
import { ALL_PROVIDERS_SCOPE } from '../library/scoping/libraryScope';
import { useVisibleCollections, type VisibleCollectionsSources } from './useVisibleCollections';

const film = { type: 'vod', name: 'Film', providerId: 'p', providerItemId: '1' } as const;
const favorite: FavoriteItem = { ...film, id: 'p:movie:1', libraryKey: 'p:movie:1', addedAt: 1 };
const watched: RecentlyWatchedItem = { ...favorite, lastWatchedAt: 1, position: 5000 };

const shown: ReturnType<typeof useVisibleCollections>[] = [];

function Screen({ sources }: { sources: VisibleCollectionsSources }) {
  shown.push(useVisibleCollections(sources, false, null));
  return null;
}

test('the favourites stay the same list while something plays', async () => {
  const published = createPublishedValue({
    favorites: [favorite],
    recentlyWatched: [watched],
    adultKeys: new Set<string>(),
  });
  const profiles = createPublishedValue({
    profiles: [{ id: 'p', name: 'Home' }],
    libraryScope: ALL_PROVIDERS_SCOPE,
  });
  const sources: unknown = { collections: { published }, profiles: { published: profiles } };
  const root = createRoot(document.createElement('div'));
  root.render(<Screen sources={sources as VisibleCollectionsSources} />);
  await vi.waitFor(() => expect(shown.at(-1)?.favorites).toMatchObject([{ providerName: 'Home' }]));
  const { favorites } = shown.at(-1)!;
  published.set({ ...published.get(), recentlyWatched: [{ ...watched, position: 10_000 }] });
  await vi.waitFor(() => expect(shown.at(-1)?.recentlyWatched[0]?.position).toBe(10_000));
  expect(shown.at(-1)?.favorites).toBe(favorites);
  root.unmount();
});
