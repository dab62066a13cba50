import { readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HurriedClock } from '../../../tests/HurriedClock';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { hasProviderEpgAfter } from '../../library/guide/hasProviderEpgAfter';
import { ALL_PROVIDERS_SCOPE } from '../../library/scoping/libraryScope';
import type { IptvState } from '../createIptvState';

const SIZE = { channels: 40, movies: 30, series: 5 };
const HALF_HOUR = 1_800_000;
const DAYS_OF_STARTS = 5;
const DAYS_LEFT_ON = 40;

test('a television that is left on for 40 days has each day its guide and its films, and asks for them as often as one that is switched on each evening', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const hurried = new HurriedClock();
  const server = await startProviderServer({ size: SIZE, now: () => Date.now() });
  onTestFinished(async () => {
    closeIptvState();
    vi.restoreAllMocks();
    await server.close();
  });
  const { accounts } = server;
  const household: ProviderProfile[] = [
    { id: 'account', name: 'Account', type: 'xtream', ...accounts.xtream },
    { id: 'portal', name: 'Portal', type: 'stalker', ...accounts.stalker },
    { id: 'list', name: 'List', type: 'm3u', ...accounts.m3u },
  ];
  const open = async (): Promise<IptvState> => {
    const opened = await openIptvState();
    await hurried.pass(0.1);
    // Each start shows one alone, until people choose them all.
    opened.profiles.setLibraryScope(ALL_PROVIDERS_SCOPE);
    return opened;
  };
  /** Each provider is asked at addresses of its own. */
  const asked = () => {
    const count = (address: RegExp) => server.requests.filter(({ path }) => address.test(path)).length;
    const counts = [/player_api|xmltv/, /JsHttpRequest|portal\.php/, /playlist|guide\.xml/].map(count);
    server.requests.length = 0;
    return counts;
  };
  const database = await getEpgDatabase();
  const { file = '' } = (await database.first<{ file: string }>('PRAGMA database_list')) ?? {};
  const bytesOnDisk = async () => {
    // The log of an import is written back a second later, by the clock that is in no hurry.
    await new Promise((resolve) => setTimeout(resolve, 2000));
    return readdirSync(dirname(file)).reduce(
      (sum, name) => sum + statSync(join(dirname(file), name)).size,
      0,
    );
  };

  let state = await openIptvState();
  for (const profile of household) await state.profiles.addProfile(profile);
  await state.loadProfile(household[0]!);
  state = await open();
  await hurried.pass(3);
  asked();
  for (let day = 0; day < DAYS_OF_STARTS; day += 1) {
    closeIptvState();
    await hurried.pass(21.5);
    state = await open();
    await hurried.pass(3);
  }
  const ofStarts = asked().map((requests) => requests / DAYS_OF_STARTS);
  expect(Math.min(...ofStarts)).toBeGreaterThan(0);

  let bytesOfSecondDay = 0;
  for (let day = 1; day <= DAYS_LEFT_ON; day += 1) {
    const offer = { ...SIZE, movies: SIZE.movies + (day % 3) };
    server.setCatalogue(offer);
    await hurried.pass(16);
    hurried.sleep(day % 2 === 0 ? 8 : 0);
    await hurried.pass(day % 2 === 0 ? 0.5 : 8.5);
    for (const { id } of household) {
      expect(await state.access.getProviderLibraryCounts(id), `${id}, day ${day}`).toEqual(offer);
      const isOn = await hasProviderEpgAfter(database, id, Date.now() + HALF_HOUR);
      // Today's panel is asked for the channels that somebody looks at.
      const isStored = id !== 'portal' || server.portal.kind !== 'new panel';
      expect(isOn, `the guide of ${id}, day ${day}`).toBe(isStored);
    }
    if (day === 2) bytesOfSecondDay = await bytesOnDisk();
  }
  expect(await bytesOnDisk()).toBeLessThan(bytesOfSecondDay * 1.1);
  for (const [index, requests] of asked().entries())
    expect(requests / DAYS_LEFT_ON, household[index]?.id).toBeLessThan(ofStarts[index]! * 1.1);
}, 600_000);
