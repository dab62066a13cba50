import type { SqlDatabase } from '../../native/sqlEngine';
import { sectionOfKind } from '../keys/librarySection';
import { type FoundChanges, findPlaylistChanges } from '../playlistChanges/findPlaylistChanges';
import {
  countByCategory,
  countLastingItems,
  type ListVersions,
  listLastingItems,
  readGoneItems,
  readNewItems,
} from './m3uIdentityLists';
import { findReturnedItems } from './missingM3UItems';

/** What becomes of a provider's published items and categories with the list that a session has staged. */
export const resolvePersistedM3UIdentityAliases = (
  db: SqlDatabase,
  list: ListVersions,
): Promise<FoundChanges> =>
  findPlaylistChanges({
    scope: { providerId: list.providerId, section: sectionOfKind(list.kind) },
    countByCategory: () => countByCategory(db, list),
    readGoneItems: () => readGoneItems(db, list),
    readNewItems: () => readNewItems(db, list),
    countLastingItems: () => countLastingItems(db, list),
    listLastingItems: (flow) => listLastingItems(db, list, flow),
    findReturnedItems: () => findReturnedItems(db, list),
  });
