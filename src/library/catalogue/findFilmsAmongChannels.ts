import { sectionOfKind } from '../keys/librarySection';
import { CategoryMoves } from '../playlistChanges/CategoryMoves';
import type { PlaylistChange } from '../playlistChanges/PlaylistChange';
import { LIBRARY_TABLES } from './libraryTables';
import { getProviderLibraryReader } from './providerLibraryDatabase';

/**
 * Up to version 1.5.0, films whose addresses hide what they lead to were published as channels. To be called before the
 * next list is: the categories that it brings to films and series for the first time have their marks there.
 */
export async function findFilmsAmongChannels(providerId: string): Promise<PlaylistChange[]> {
  const db = await getProviderLibraryReader();
  const moves = new CategoryMoves();
  for (const kind of ['movie', 'series'] as const) {
    const categories = await db.all<{ id: string }>(
      `SELECT DISTINCT category_id AS id FROM ${LIBRARY_TABLES.live.active}
       WHERE source_id = ? AND url GLOB '*/play/*#.*' AND category_id <> '' AND category_id NOT IN (
         SELECT category_id FROM ${LIBRARY_TABLES[kind].active} WHERE source_id = ? AND category_id <> '')`,
      [providerId, providerId],
    );
    for (const { id } of categories) {
      moves.of({ providerId, section: sectionOfKind(kind) }, id).wasOfChannels = true;
    }
  }
  return moves.list();
}
