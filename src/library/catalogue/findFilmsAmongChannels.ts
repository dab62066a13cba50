import { buildLibraryKey } from '../keys/libraryKey';
import { kindOfSection, sectionOfKind } from '../keys/librarySection';
import { CategoryMoves } from '../playlistChanges/CategoryMoves';
import type { FilmOfChannel, PlaylistChange } from '../playlistChanges/PlaylistChange';
import { LIBRARY_TABLES } from './libraryTables';
import { getProviderLibraryReader } from './providerLibraryDatabase';

/** The address of a film that earlier versions took for a channel: only what stands behind it tells. */
export const HIDDEN_FILM = '*/play/*#.*';

/**
 * Up to version 1.5.0, films whose addresses hide what they lead to were published as channels. To be called before the
 * next list is: the categories that it brings to films and series for the first time have their marks there. Those that
 * a list has brought before it broke off go without an id: people may have changed their marks since.
 */
export async function findFilmsAmongChannels(providerId: string): Promise<PlaylistChange[]> {
  const db = await getProviderLibraryReader();
  const moves = new CategoryMoves();
  const { active } = LIBRARY_TABLES.live;
  for (const kind of ['movie', 'series'] as const) {
    // Through an index, which lacks the addresses, half a million channels would keep every page waiting for seconds.
    // Where the cache was cleared, the identities are left: of an address they lack what stands behind the "#".
    const categories = await db.all<{ id: string; isKnown: number }>(
      `SELECT DISTINCT category_id AS id, category_id IN (
         SELECT category_id FROM ${LIBRARY_TABLES[kind].active} WHERE source_id = ? AND category_id <> ''
         UNION ALL SELECT category_id FROM provider_m3u_identity_index
         WHERE source_id = ? AND section = '${sectionOfKind(kind)}' AND category_id <> '') AS isKnown
       FROM (
         SELECT category_id FROM ${active} NOT INDEXED WHERE source_id = ? AND url GLOB '${HIDDEN_FILM}'
         UNION ALL SELECT category_id FROM provider_m3u_identity_index
         WHERE NOT EXISTS (SELECT 1 FROM ${active} WHERE source_id = ?) AND source_id = ? AND section = 'live'
           AND locator GLOB '*/play/*' AND locator NOT GLOB '*/play/*/*')
       WHERE category_id <> ''`,
      Array<string>(5).fill(providerId),
    );
    for (const { id, isKnown } of categories) {
      moves.of({ providerId, section: sectionOfKind(kind) }, isKnown ? '' : id).wasOfChannels = true;
    }
  }
  return moves.list();
}

/** What these channels are in the list of today: the first half of an item's id stands for its address. */
export async function findFilmsOfChannels(
  providerId: string,
  channelIds: string[],
): Promise<FilmOfChannel[]> {
  const db = await getProviderLibraryReader();
  const rows = await db.all<Omit<FilmOfChannel, 'providerId' | 'channelKey' | 'libraryKey'>>(
    `WITH channel AS MATERIALIZED (
       SELECT DISTINCT value AS id, substr(value, 1, instr(value, '~')) AS address FROM json_each(?)
       WHERE value GLOB 'm3u:*~*')
     SELECT channel.id AS channelId, 'vod' AS type, film.id AS providerItemId, name
     FROM channel CROSS JOIN provider_movies AS film ON film.id > address AND film.id < address || '~'
     WHERE source_id = ?
     UNION SELECT channel.id, 'series', series.id, series.name
     FROM provider_series_episodes AS episode
     CROSS JOIN channel ON address = substr(episode.id, 1, instr(episode.id, '~'))
     JOIN provider_series AS series ON series.source_id = episode.source_id AND series.id = series_id
     WHERE episode.source_id = ?`,
    [JSON.stringify(channelIds), providerId, providerId],
  );
  return rows.map((row) => ({
    ...row,
    providerId,
    channelKey: buildLibraryKey(providerId, 'live', row.channelId),
    libraryKey: buildLibraryKey(providerId, kindOfSection(row.type), row.providerItemId),
  }));
}
