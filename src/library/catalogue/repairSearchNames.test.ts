import { expect, test, vi } from 'vitest';
import { queryChannels } from './catalogueReads';
import { beginProviderLibraryImport } from './importSession';
import { getProviderLibraryDatabase } from './providerLibraryDatabase';
import { repairSearchNames } from './repairSearchNames';

test('a library of an earlier version is found by what a remote can type, and is gone through once', async () => {
  const session = await beginProviderLibraryImport('tv');
  const names = [...Array.from({ length: 4_500 }, (_, index) => `ΟΔΥΣΣΕΥΣ ${index}`), 'Miłość', 'الحَيَاة'];
  await session.insertChannelsBatch(names.map((name) => ({ id: name, name, url: 'http://tv.example/1' })));
  await session.commit();
  const db = await getProviderLibraryDatabase();
  await db.run("UPDATE provider_channels SET search_name = replace(search_name, 'ευσ', 'ευς')");

  await db.run("UPDATE provider_channels SET search_name = 'miłosc' WHERE id = 'Miłość'");
  await db.run("UPDATE provider_channels SET search_name = id WHERE id = 'الحَيَاة'");

  const find = async (search: string) => (await queryChannels('tv', { search })).map(({ name }) => name);
  expect(await find('ΟΔΥΣΣΕΥΣ 4321')).toEqual([]);
  await repairSearchNames();
  expect(await find('ΟΔΥΣΣΕΥΣ 4321')).toEqual(['ΟΔΥΣΣΕΥΣ 4321']);
  expect([await find('milosc'), await find('الحياة')]).toEqual([['Miłość'], ['الحَيَاة']]);
  expect(
    await db.first("SELECT count(*) AS left FROM provider_channels WHERE instr(search_name, 'ς')"),
  ).toEqual({
    left: 0,
  });

  const statements = vi.spyOn(db, 'run');
  await repairSearchNames();
  expect(statements).not.toHaveBeenCalled();
});
