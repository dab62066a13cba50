import { afterEach, expect, test, vi } from 'vitest';
import { clock } from '../../native/clock';
import { LibraryStatusController } from './LibraryStatusController';

afterEach(() => {
  vi.restoreAllMocks();
});

const profile = { id: 'tv', name: 'Home', type: 'm3u' as const };

test('progress of a load never falls and never ends before the load does', () => {
  const status = new LibraryStatusController((token) => token === 2);
  status.beginLibraryLoadStatus(profile);
  const steps: [phase: 'playlist' | 'epg' | 'applying', progress: number | undefined, shown: number][] = [
    ['playlist', 0.3, 0.3],
    ['epg', undefined, 0.48],
    ['epg', 0.36, 0.48],
    ['epg', Number.NaN, 0.48],
    ['epg', 1.5, 0.99],
    ['applying', undefined, 0.99],
  ];
  for (const [phase, progress, shown] of steps) {
    status.advanceLibraryLoadStatus(
      phase,
      profile,
      undefined,
      progress === undefined ? undefined : { progress },
    );
    expect(status.published.get().libraryLoadStatus).toMatchObject({
      isActive: true,
      phase,
      progress: shown,
    });
  }
  status.finishLibraryLoadStatus(1);
  expect(status.published.get().libraryLoadStatus.isActive).toBe(true);
  status.finishLibraryLoadStatus(2);
  expect(status.published.get().libraryLoadStatus).toMatchObject({
    isActive: false,
    phase: 'idle',
    progress: 0,
  });
});

test('the refresh strip belongs to the latest run, shows its outcome and goes', () => {
  const timers: { run: () => void; ms: number; isStopped: boolean }[] = [];
  vi.spyOn(clock, 'setTimer').mockImplementation((run, ms) => {
    const timer = { run, ms, isStopped: false };
    timers.push(timer);
    return () => {
      timer.isStopped = true;
    };
  });
  const status = new LibraryStatusController(() => true);
  const strip = () => status.published.get().libraryRefreshStatus;
  const older = status.beginLibraryRefresh();
  status.finishLibraryRefresh(older, true);
  expect(strip()).toMatchObject({ phase: 'complete', isVisible: true, isActive: false, revision: 1 });

  const run = status.beginLibraryRefresh();
  expect(strip()).toMatchObject({ phase: 'playlist', progress: 0.2, isActive: true });
  status.advanceLibraryRefresh(run, 'epg');
  status.advanceLibraryRefresh(older, 'applying');
  status.finishLibraryRefresh(older, true);
  status.cancelLibraryRefresh(older);
  expect(strip()).toMatchObject({ phase: 'epg', progress: 0.65, revision: 1 });
  status.finishLibraryRefresh(run, false);
  expect(strip()).toMatchObject({ phase: 'error', progress: 1, revision: 1 });
  expect(timers.map(({ ms, isStopped }) => [ms, isStopped])).toEqual([
    [2_500, true],
    [4_500, false],
  ]);
  timers[1]!.run();
  expect(strip()).toEqual({
    isVisible: false,
    isActive: false,
    phase: 'idle',
    progress: 0,
    runId: run,
    revision: 1,
  });
});

test('the strip tells that a guide found no room: at once, or in place of the success of a refresh', () => {
  const status = new LibraryStatusController(() => true);
  const phase = () => status.published.get().libraryRefreshStatus.phase;
  status.tellDiskFull();
  expect(status.published.get()).toMatchObject({ error: expect.stringContaining('no room') });
  expect(phase()).toBe('full');
  const run = status.beginLibraryRefresh();
  status.tellDiskFull();
  status.advanceLibraryRefresh(run, 'applying');
  expect(phase()).toBe('applying');
  status.finishLibraryRefresh(run, true);
  expect(phase()).toBe('full');
  status.finishLibraryRefresh(status.beginLibraryRefresh(), true);
  expect(phase()).toBe('complete');
  status.clearLibraryRefreshHideTimer();
});
