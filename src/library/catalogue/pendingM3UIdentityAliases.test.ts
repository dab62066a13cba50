import { beforeEach, expect, test } from 'vitest';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { normalizeLibraryCustomizationState } from '../customization/normalizeLibraryCustomizationState';
import { CategoryMoves } from '../playlistChanges/CategoryMoves';
import { IdentityMoves } from '../playlistChanges/IdentityMoves';
import { migrateM3UCustomization } from '../playlistChanges/migrateM3UCustomization';
import {
  clearPendingM3UIdentityAliases,
  getPendingM3UIdentityAliases,
  persistM3UIdentityAliases,
} from './pendingM3UIdentityAliases';
import { initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import { clearProviderLibraryDatabase } from './providerLibraryMaintenance';

beforeEach(clearProviderLibraryDatabase);

/** Version 1.5.0 was ended after it had read "XXX" as "Adults", with one of "News" in it, and a part of "Erotica" as "Hard". */
const RENAMED = `
category:Erotica lock:Hard
category:Erotica m3u:b8bb7a4904cd67a5~e0f66e1a395e305e
category:Erotica m3u:c1bb887405cd6938~fa977c9956a49325
category:News m3u:b6bb772302cd647f~9c533a308380fbbc
category:XXX category:Adults
category:XXX open:m3u:b6bb772302cd647f~9c533a308380fbbc
m3u:b5bb759001cd62ec~d16f22c9bb41f285 m3u:bcbb809500cd6159~1abdc7563a78d7ba
m3u:b6bb772302cd647f~807e7aadf613aae9 m3u:b5bb759001cd62ec~19f2d7b2a0d4daf6
m3u:b8bb7a4904cd67a5~f8e37b56230c1a72 m3u:b8bb7a4904cd67a5~e0f66e1a395e305e
m3u:bbbb7f02ffcd5fc6~f0e5c2aae7418d2e m3u:b6bb772302cd647f~9c533a308380fbbc
m3u:bcbb809500cd6159~e1a4ca61ef1bd925 m3u:bbbb7f02ffcd5fc6~125898de14c7f8da
m3u:c1bb887405cd6938~d1d27ecb12b4a09f m3u:c1bb887405cd6938~fa977c9956a49325`;

/** The same after a list without groups. */
const WITHOUT_GROUPS = `
category:News m3u:b9bb7bdcfdcd5ca0~99200d6128dd4795
category:News m3u:babb7d6ffecd5e33~05434c032840bdc7
category:Unknown m3u:b5bb759001cd62ec~72af1550dd158be4
category:Unknown outdated:
category:XXX m3u:bbbb7f02ffcd5fc6~b66784ab5d134dff
category:XXX m3u:bcbb809500cd6159~78696df3ee48185f
m3u:b9bb7bdcfdcd5ca0~d33cc27e2b29acc2 m3u:b9bb7bdcfdcd5ca0~99200d6128dd4795
m3u:babb7d6ffecd5e33~8b9c2c8072c10e04 m3u:babb7d6ffecd5e33~05434c032840bdc7
m3u:bbbb7f02ffcd5fc6~e1a4ca61ef1bd925 m3u:bbbb7f02ffcd5fc6~b66784ab5d134dff
m3u:bcbb809500cd6159~d16f22c9bb41f285 m3u:bcbb809500cd6159~78696df3ee48185f`;

test.each([
  {
    stored: RENAMED,
    locked: ['XXX', 'Erotica'],
    // What it made of them at its next start.
    lockedThen: ['Adults', 'Erotica', 'Hard'],
    lockedItemIds: ['m3u:b8bb7a4904cd67a5~e0f66e1a395e305e', 'm3u:c1bb887405cd6938~fa977c9956a49325'],
    openItemIds: ['m3u:b6bb772302cd647f~9c533a308380fbbc'],
    favoriteIsIn: 'Adults',
  },
  {
    stored: WITHOUT_GROUPS,
    locked: ['XXX', 'Unknown'],
    lockedThen: ['XXX'],
    lockedItemIds: [
      'm3u:b5bb759001cd62ec~72af1550dd158be4',
      'm3u:bbbb7f02ffcd5fc6~b66784ab5d134dff',
      'm3u:bcbb809500cd6159~78696df3ee48185f',
    ],
    openItemIds: [],
    favoriteIsIn: 'XXX',
  },
])(
  'what an earlier version has left undone is done, and it could do it itself ($lockedThen)',
  async (left) => {
    const library = await initializeProviderLibraryDatabase();
    const readRows = async () => {
      const rows = await library.all<{ row: string }>(
        "SELECT old_item_id || ' ' || new_item_id AS row FROM provider_identity_aliases ORDER BY row",
      );
      return rows.map(({ row }) => row);
    };
    const rows = left.stored.trim().split('\n');
    for (const row of rows)
      await library.run(
        "INSERT INTO provider_identity_aliases VALUES ('tv', 'live', ?, ?, NULL, 1)",
        row.split(' '),
      );

    const changes = await getPendingM3UIdentityAliases();
    const keysOf = (groups: string[]) => groups.map((group) => `live:category:${group}`);
    const before = { live: { adultProtectedCategoryKeys: keysOf(left.locked) } };
    const customization = normalizeLibraryCustomizationState({ profiles: { tv: before } });
    const { live } = migrateM3UCustomization(customization, changes).profiles.tv!;
    expect(live.adultProtectedCategoryKeys.sort()).toEqual(keysOf(left.lockedThen));
    expect(live.adultProtectedItemIds).toEqual(left.lockedItemIds);
    expect(live.adultAllowedItemIds).toEqual([...left.lockedItemIds, ...left.openItemIds]);
    const scope = { providerId: 'tv', section: 'live' } as const;
    expect(new IdentityMoves(changes).categoryId(scope, 'XXX')).toBe(left.favoriteIsIn);

    await clearPendingM3UIdentityAliases(changes);
    expect(await readRows()).toEqual([]);
    await inWriteTransaction(library, (transaction) =>
      persistM3UIdentityAliases(transaction, changes, undefined),
    );
    expect(await readRows()).toEqual(rows);
  },
);

test('what a long list has left undone is read whole while somebody else carries it out', async () => {
  const scope = { providerId: 'tv', section: 'live' } as const;
  const ids = Array.from({ length: 5_000 }, (_, index) => `m3u:${10_000 + index}`);
  const aliases = ids.map((id) => ({ ...scope, oldItemId: id, newItemId: `${id}~new` }));
  const category = new CategoryMoves().of(scope, 'XXX');
  const changes = [...aliases, { ...category, leftItemIds: ids }];
  const library = await initializeProviderLibraryDatabase();
  await inWriteTransaction(library, (transaction) =>
    persistM3UIdentityAliases(transaction, changes, undefined),
  );
  expect(await getPendingM3UIdentityAliases()).toHaveLength(changes.length);
  const [read] = await Promise.all([getPendingM3UIdentityAliases(), clearPendingM3UIdentityAliases(changes)]);
  expect(read).toEqual(changes);
  expect(await getPendingM3UIdentityAliases()).toEqual([]);
});
