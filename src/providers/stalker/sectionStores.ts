import type { ProviderProfile } from '../../core/providerProfile';
import { getChannelsByIds, getMoviesByIds, getSeriesByIds } from '../../library/catalogue/catalogueReads';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import type { LibraryMovie, LibrarySection, ProviderPlaybackLocator } from '../../library/libraryTypes';
import type { CollectedBatch } from './collectStalkerSection';
import type { StalkerClient } from './createStalkerClient';
import { type MapStalkerItem, mapStalkerChannel, mapStalkerMovie, mapStalkerSeries } from './mapStalkerItems';
import { rememberStalkerPlaybackCommand } from './playbackCommands';

export interface Destination {
  session: ProviderLibraryImportSession;
  profile: ProviderProfile;
  client: StalkerClient;
}

/** How the items of a section come into the library, and out of it. */
interface SectionStore {
  store(to: Destination, batch: CollectedBatch, firstOrder: number): Promise<unknown>;
  find(providerId: string, ids: readonly string[]): Promise<LibraryItem[]>;
  /** Stages what is published once more. */
  keep(to: Destination, ids: readonly string[], orderOf: (item: LibraryItem) => number): Promise<unknown>;
}

type LibraryItem = Pick<LibraryMovie, 'id' | 'name' | 'group' | 'categoryId' | 'providerOrder'>;

/** The library keeps no commands: those of the load are remembered for as long as the app runs. */
function storeAs<T extends LibraryItem & { playbackLocator?: ProviderPlaybackLocator }>(
  map: MapStalkerItem<T>,
  find: (providerId: string, ids: readonly string[]) => Promise<T[]>,
  insert: (session: ProviderLibraryImportSession, rows: T[]) => Promise<unknown>,
): SectionStore {
  return {
    find,
    store({ session, profile, client }, { items, category, place }, firstOrder) {
      const endpoint = client.getSession()?.endpoint;
      const rows = items.map((item, index) =>
        map(item, { category, providerOrder: firstOrder + place + index, endpoint }),
      );
      for (const { playbackLocator } of rows) {
        if (playbackLocator) rememberStalkerPlaybackCommand(profile, playbackLocator);
      }
      return insert(session, rows);
    },
    async keep({ session, profile }, ids, orderOf) {
      const items = await find(profile.id, ids);
      return insert(
        session,
        items.map((item) => ({ ...item, providerOrder: orderOf(item) })),
      );
    },
  };
}

export const SECTION_STORES: Record<LibrarySection, SectionStore> = {
  live: storeAs(mapStalkerChannel, getChannelsByIds, (session, rows) => session.insertChannelsBatch(rows)),
  vod: storeAs(mapStalkerMovie, getMoviesByIds, (session, rows) => session.insertMoviesBatch(rows)),
  series: storeAs(mapStalkerSeries, getSeriesByIds, (session, rows) => session.insertSeriesBatch(rows)),
};
