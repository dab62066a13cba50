import { expect, test } from 'vitest';
import { closeIptvState, openIptvState } from '../../tests/openIptvState';
import { startProviderServer } from '../../tests/provider/startProviderServer';
import type { RecentlyWatchedItem } from '../library/collectionTypes';
import { findRecordedProgram } from './useRecordedPrograms';

const HOUR = 3_600_000;

test('a watched recording finds its programme in the stored guide, by nothing but its key', async () => {
  const server = await startProviderServer({ size: { channels: 5, movies: 1, series: 1 } });
  const state = await openIptvState();
  const provider = { id: 'home', name: 'Home', type: 'm3u', ...server.accounts.m3u } as const;
  await state.profiles.addProfile(provider);
  await state.loadProfile(provider);
  const [channel] = await state.access.queryLiveChannels();
  const { id } = server.catalogue.channel(0);
  const now = Date.now();
  const [, past] = [...server.catalogue.programmes(id, now - 12 * HOUR, now)];
  const key = `${channel?.libraryKey}_catchup_${past?.startMs}`;
  const entry = { id: key, libraryKey: key, providerId: 'home', type: 'live' } as RecentlyWatchedItem;
  expect(await findRecordedProgram(entry, state)).toMatchObject({ title: past?.title });
  const older = { ...entry, id: `${channel?.libraryKey}_catchup_${now - 99 * 24 * HOUR}` };
  expect(await findRecordedProgram(older, state)).toBeUndefined();
  await state.clearing.clearProviderData();
  closeIptvState();
  await server.close();
});
