/*
 * Tells for each kind of item whether the identity index covers all that a provider has published,
 * by looking for a single stored row without an entry.
 */
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKind } from '../libraryTypes';
import { LIBRARY_TABLES } from './libraryTables';
import { getProviderLibraryReader } from './providerLibraryDatabase';

/**
 * The values to bind are the provider and the section, in this order. One row is proof enough,
 * hence the limit.
 */
function unindexedSql(table: string, identityKind: 'item' | 'episode'): string {
  return `SELECT 1 FROM ${table} AS item WHERE item.source_id = ? AND NOT EXISTS (
      SELECT 1 FROM provider_m3u_identity_index AS entry
      WHERE entry.source_id = item.source_id AND entry.section = ? AND entry.identity_kind = '${identityKind}'
        AND entry.item_id = item.id) LIMIT 1`;
}

/** Whether every stored item of a kind has its identity on record. Kinds not asked for count as complete. */
export async function getProviderM3UIdentityIndexStatus(
  providerId: string,
  kinds: readonly LibraryKind[],
): Promise<Record<LibraryKind, boolean>> {
  const db = await getProviderLibraryReader();
  const status = { live: true, movie: true, series: true };
  for (const kind of kinds) {
    const checks = [unindexedSql(LIBRARY_TABLES[kind].active, 'item')];
    if (kind === 'series') checks.push(unindexedSql('provider_series_episodes', 'episode'));
    for (const sql of checks) {
      // A found row only ever sets false, so series are complete only if both their items and
      // their episodes are.
      if (await db.first(sql, [providerId, sectionOfKind(kind)])) status[kind] = false;
    }
  }
  return status;
}
