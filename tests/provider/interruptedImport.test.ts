import { afterAll, expect, test } from 'vitest';
import { clearProviderLibraryDatabase } from '../../src/library/catalogue/providerLibrary';
import { fileStore } from '../../src/native/fileStore';
import { closeIptvState, openIptvState, until } from '../openIptvState';
import { startProviderServer } from './startProviderServer';

const server = await startProviderServer({ size: { channels: 20, movies: 5, series: 2 } });
afterAll(async () => {
  closeIptvState();
  await server.close();
});

test('the lists of a killed app, which hold logins, are gone before the next load begins', async () => {
  const profile = { id: 'list', name: 'List', type: 'm3u', ...server.accounts.m3u } as const;
  let state = await openIptvState();
  await state.profiles.addProfile(profile);
  await state.loadProfile(profile);
  closeIptvState();
  await clearProviderLibraryDatabase();
  const folder = `${await fileStore.cacheDirectory()}m3u-imports/`;
  await fileStore.makeDirectory(folder);
  await fileStore.writeText(`${folder}m3u-1-a.playlist`, 'http://anna:kettle@tv.example/1.ts');
  server.misbehave({ match: '/playlist.m3u', delayMs: 100 });

  state = await openIptvState();
  expect(await fileStore.info(`${folder}m3u-1-a.playlist`)).toMatchObject({ exists: false });
  // The clearing takes nothing from the load that follows it.
  await expect.poll(() => state.access.getProviderLibraryCounts()).toMatchObject({ channels: 20, movies: 5 });
  await until(state.status.published, ({ libraryLoadStatus }) => !libraryLoadStatus.isActive);
});
