import type { DrawerChannel } from '../../../src/player/live/liveDrawerRules';

/** Channels by category, so many in each: "News 1", "News 2" and so on. */
export function liveLibrary(counts: Record<string, number>) {
  const channels = Object.fromEntries(
    Object.entries(counts).map(([categoryId, count]) => [
      categoryId,
      Array.from({ length: count }, (_, index) => {
        const id = `${categoryId} ${index + 1}`;
        return { id, libraryKey: `tv:live:${id}`, providerId: 'tv', name: id, categoryId } as DrawerChannel;
      }),
    ]),
  );
  const access = {
    catalogRevision: 0,
    listCategories: async () =>
      Object.entries(counts).map(([name, count]) => ({
        categoryId: name,
        name,
        count,
        providerId: 'tv',
        providerName: 'TV',
        kind: 'live',
        isAdult: false,
      })),
    queryLiveChannels: async ({ categoryId = '', offset = 0, limit = 0 }) =>
      channels[categoryId]?.slice(offset, offset + limit),
  };
  return { channels, access: access as never };
}
