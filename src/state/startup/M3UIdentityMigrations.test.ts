import { expect, test } from 'vitest';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { M3UIdentityMigrations } from './M3UIdentityMigrations';

test('favourites follow a huge playlist whose items have all changed their addresses', async () => {
  const { collections, customization } = await openIptvState();
  const { migrateM3UIdentities } = new M3UIdentityMigrations({
    collections,
    customization,
    runProviderMutation: createAsyncMutationQueue(),
    areCollectionsLoaded: () => true,
  });
  await collections.addFavorite({ id: 'tv:live:old299999', type: 'live', name: 'News', addedAt: 1 });
  const aliases = Array.from({ length: 300_000 }, (_, index) => ({
    providerId: 'tv',
    section: 'live' as const,
    oldItemId: `old${index}`,
    newItemId: `new${index}`,
  }));
  await migrateM3UIdentities(aliases);
  expect(collections.favoritesRef.current).toMatchObject([{ id: 'tv:live:new299999', name: 'News' }]);
  closeIptvState();
});
