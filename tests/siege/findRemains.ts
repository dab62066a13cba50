import { PROVIDER_SOURCE_SECRETS_SECURE_KEY_PREFIX } from '../../src/core/storage/storageKeys';
import { getProviderLibraryReader } from '../../src/library/catalogue/providerLibraryDatabase';
import { getEpgDatabase } from '../../src/library/guide/epgDatabase';
import { keyValueStore } from '../../src/native/keyValueStore';
import { secureStore } from '../../src/native/secureStore';
import type { SqlDatabase } from '../../src/native/sqlEngine';
import type { IptvState } from '../../src/state/createIptvState';

/** The tables that name the provider anywhere, and those that nobody has any more. */
async function findTables(db: SqlDatabase, id: string): Promise<string[]> {
  const tables = await db.all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'");
  const found: string[] = [];
  for (const { name } of tables) {
    const columns = await db.all<{ name: string }>(`PRAGMA table_info(${name})`);
    const owners = columns.filter((column) => /^(source|provider)_id$/.test(column.name));
    for (const { name: owner } of owners) {
      const row = await db.first(`SELECT 1 FROM ${name} WHERE instr(${owner}, ?) LIMIT 1`, [id]);
      if (row || name.startsWith('epg_import_')) found.push(name);
    }
  }
  const empty = await db.first<{ freelist_count: number }>('PRAGMA freelist_count');
  return empty?.freelist_count ? [...found, `${empty.freelist_count} empty pages`] : found;
}

/** What is still stored of a provider that has been removed. */
export async function findRemains(state: IptvState, id: string): Promise<string[]> {
  const keys = await keyValueStore.getAllKeys();
  const texts = await keyValueStore.getMany(keys);
  return [
    ...state.profiles.getProfiles().flatMap((profile) => (profile.id === id ? ['the profile'] : [])),
    ...keys.filter((key) => key.includes(id) || texts[key]?.includes(id)),
    ...((await secureStore.getItem(PROVIDER_SOURCE_SECRETS_SECURE_KEY_PREFIX + id)) ? ['the login'] : []),
    ...(await findTables(await getProviderLibraryReader(), id)),
    ...(await findTables(await getEpgDatabase(), id)),
  ];
}
