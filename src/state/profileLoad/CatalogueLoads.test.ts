/*
 * Checks the time limit of a catalogue load with a loader that answers only once its signal is
 * aborted, and with a timer that is caught instead of run, so the hour passes at once.
 */
import { expect, test, vi } from 'vitest';
import { clock } from '../../native/clock';
import type { LibraryLoadResult } from '../../providers/libraryLoadTypes';
import { type CatalogueLoaders, CatalogueLoads } from './CatalogueLoads';

test('a load that a slow server holds for ever is given up after an hour', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const setTimer = vi.spyOn(clock, 'setTimer').mockReturnValue(() => {});
  const given: LibraryLoadResult = { counts: { channels: 1, movies: 0, series: 0 }, loadedFromCache: true };
  const loads = new CatalogueLoads({
    loaders: {
      // It resolves on the abort instead of rejecting, so the test also shows that load hands on
      // what a stopped loader still gives.
      loadXtreamLibrary: ({ signal }) =>
        new Promise((resolve) => signal?.addEventListener('abort', () => resolve(given))),
    } as Partial<CatalogueLoaders> as CatalogueLoaders,
    updateProfileInfo() {},
    migrateM3UIdentities: async () => {},
    clearFormerSource: async () => {},
  });
  const loading = loads.load(
    { id: 'tv', name: 'Home', type: 'xtream' },
    {
      forceUpdate: true,
      sourceGeneration: '1',
      signal: new AbortController().signal,
      shouldApply: () => true,
    },
  );
  // An xtream profile waits for nothing before the timer is set, so its callback can be read right
  // after the call.
  const [giveUp, afterMs] = setTimer.mock.lastCall!;
  expect(afterMs).toBe(3_600_000);
  giveUp();
  expect(await loading).toBe(given);
});
