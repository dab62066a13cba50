/*
 * Checks when work begins by itself: background loads, checks of share links and refreshes of the
 * current provider. Each test hands a state to `follow` and compares what the stubbed services
 * have noted in arrays. The first two tests yield to the UI so that pending work can run. The last
 * two collect the timers of `clock` and run them by hand, so hours pass without waiting. Each test
 * ends with `stop`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { isProviderProfileSourceCurrent } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import { getStorageMap, setStorageEntries } from '../../core/storage/asyncStorage';
import { ALL_PROVIDERS_SCOPE } from '../../library/scoping/libraryScope';
import { clock } from '../../native/clock';
import { LinkvaneExpiredError } from '../../providers/linkvane/LinkvaneExpiredError';
import { PendingInvalidations } from '../profiles/PendingInvalidations';
import { AutoRefresh } from './AutoRefresh';
import { BackgroundPasses } from './BackgroundPasses';
import type { CatalogueLoaders } from './CatalogueLoads';
import { RunningLoads } from './RunningLoads';
import { type ShareLinkCheckServices, ShareLinkChecks } from './ShareLinkChecks';

const HOUR_MS = 3_600_000;
const NOW = Date.UTC(2026, 5, 1, 20);

// The spies sit on the shared `clock` and would otherwise reach into the next test.
afterEach(() => {
  vi.restoreAllMocks();
});

const m3u = (id: string): ProviderProfile => ({ id, name: id, type: 'm3u', url: 'http://tv/list' });

test('new account facts alone begin no new round of background loads', async () => {
  const pendingInvalidations = new PendingInvalidations();
  pendingInvalidations.set(new Set(['a', 'b']));
  const loaded: string[] = [];
  let profiles = [m3u('a'), m3u('b')];
  const passes = new BackgroundPasses({
    isTV: false,
    loads: new RunningLoads(),
    pendingInvalidations,
    async loadProfileInBackground({ id }) {
      loaded.push(id);
      // Each load replaces all profile objects, with a count of 1 and then 2, and tells it while
      // the round is still running. Comparing objects instead of sources would start over here.
      profiles = profiles.map((profile) => ({ ...profile, providerInfo: { channelsCount: loaded.length } }));
      passes.follow({ profiles, currentProfile: null, libraryScope: ALL_PROVIDERS_SCOPE });
    },
  });
  passes.follow({ profiles, currentProfile: null, libraryScope: ALL_PROVIDERS_SCOPE });
  await clock.yieldToUi();
  expect(loaded).toEqual(['a', 'b']);
  // Only the address of b changes, yet the new round takes a again as well: the stub never takes
  // the marks off, so both are still pending.
  profiles = [profiles[0]!, { ...profiles[1]!, url: 'http://tv/other' }];
  passes.follow({ profiles, currentProfile: null, libraryScope: ALL_PROVIDERS_SCOPE });
  await clock.yieldToUi();
  expect(loaded).toEqual(['a', 'b', 'a', 'b']);
  passes.stop();
});

test('a share link that was replaced while the old one was checked stays', async () => {
  const link = (url: string): ProviderProfile => ({ id: 'link', name: 'Link', type: 'linkvane', url });
  let listed = [link('http://tv/share/old')];
  const removed: string[] = [];
  const told: string[] = [];
  let settle = () => {};
  const checks = new ShareLinkChecks({
    loaders: {
      resolveLinkvaneConfig: () => Promise.reject(new LinkvaneExpiredError()),
    } as Partial<CatalogueLoaders> as CatalogueLoaders,
    profiles: {
      getProfiles: () => listed,
      isProfileSourceCurrent: (id, signature) => isProviderProfileSourceCurrent(listed, id, signature),
      updateProfileInfo() {},
      // Like the real one, it asks the condition only after the wait; asked before it, the old
      // link would still be listed and the new one would go.
      async removeProfileIf(id, isStillDue) {
        // Behind an edit that is still being stored.
        await new Promise<void>((resolve) => {
          settle = resolve;
        });
        const isDue = isStillDue();
        if (isDue) removed.push(id);
        return isDue;
      },
    },
    tellOfExpiry: ({ name }) => told.push(name),
  });
  // In the first round the link is another one by the time the removal gets its turn, so it stays.
  // In the second it is unchanged and goes. The single entry in each list thus also proves that
  // the stub can remove at all.
  for (const next of ['http://tv/share/new', 'http://tv/share/old']) {
    checks.follow([link('http://tv/share/old')]);
    await clock.yieldToUi();
    listed = [link(next)];
    settle();
    await clock.yieldToUi();
    checks.stop();
    listed = [link('http://tv/share/old')];
  }
  expect([removed, told]).toEqual([['link'], ['Link']]);
});

test('a share link that comes while another one is checked is checked at once', async () => {
  const link = (id: string): ProviderProfile => ({ id, name: id, type: 'linkvane', url: `http://tv/${id}` });
  let listed = [link('old')];
  const profiles: Partial<ShareLinkCheckServices['profiles']> = { getProfiles: () => listed };
  const asked: string[] = [];
  const checks = new ShareLinkChecks({
    loaders: {
      resolveLinkvaneConfig(url) {
        asked.push(url);
        // It never settles, so the check of the old link is still running when the new one comes.
        return new Promise(() => {});
      },
    } as Partial<CatalogueLoaders> as CatalogueLoaders,
    profiles: profiles as ShareLinkCheckServices['profiles'],
    tellOfExpiry() {},
  });
  checks.follow(listed);
  listed = [link('new'), link('old')];
  checks.follow(listed);
  // Nothing is awaited before this, so `follow` has to ask at once, and the old link only one
  // time.
  expect(asked).toEqual(['http://tv/old', 'http://tv/new']);
  checks.stop();
});

// `after` is in hours. An interval that is no number counts as 24, so a refresh 1 hour ago leaves
// 23. The box that wakes a day behind shows 20:00 of the day before, while the last refresh was at
// 21:00 of that day, an hour ahead. Once the clock is right, 23 hours have passed and 1 is left. A
// time that stays ahead is waited for only a quarter of an hour.
test.each([
  { when: 'never refreshed', after: 0 },
  { when: 'half of the day has passed', hoursAgo: 12, after: 12 },
  { when: 'the interval was made shorter', interval: '12', hoursAgo: 13, after: 0 },
  { when: 'the interval is no number', interval: 'abc', hoursAgo: 1, after: 23 },
  { when: "the box wakes with yesterday's time", hoursAgo: 23, wakesBehindBy: 24, after: 1 },
  { when: 'the last refresh was noted by a clock that was ahead', hoursAgo: -9_000, after: 0.25 },
])('the current provider is refreshed in time: $when', async (box) => {
  const { interval = '', hoursAgo, wakesBehindBy = 0, after } = box;
  let passedMs = 0;
  // It is put right ten minutes after the start.
  const isWrong = () => passedMs < 600_000;
  vi.spyOn(clock, 'now').mockImplementation(() => NOW + passedMs - (isWrong() ? wakesBehindBy * HOUR_MS : 0));
  // This one counts on evenly, also when the wall clock is put right.
  vi.spyOn(clock, 'monotonicNow').mockImplementation(() => passedMs);
  const timers: { run: () => void; ms: number }[] = [];
  vi.spyOn(clock, 'setTimer').mockImplementation((run, ms) => {
    timers.push({ run, ms });
    return () => {};
  });
  await setStorageEntries([
    ['vl.v4.refresh.interval-hours', interval],
    ['vl.v4.refresh.last.tv', hoursAgo === undefined ? '' : String(NOW - hoursAgo * HOUR_MS)],
  ]);
  const refreshedAfter: number[] = [];
  const refresh = new AutoRefresh({
    getCurrentProfile: () => m3u('tv'),
    isLoadInFlight: () => false,
    async loadProfile() {
      refreshedAfter.push(passedMs / HOUR_MS);
      return { refreshFailed: true };
    },
  });
  refresh.follow(m3u('tv'));
  // Plans are made behind reads from the store, so the next timer may not be there yet.
  const nextTimer = () => vi.waitUntil(() => timers.shift(), { interval: 1 });
  while (refreshedAfter.length === 0) {
    const { run, ms } = await nextTimer();
    // Time moves only here, by the full delay of the timer that is about to run.
    passedMs += ms;
    run();
    // The next timer shows that this run is over. Looking at `refreshedAfter` sooner could miss
    // its refresh and run one timer too many.
    await vi.waitUntil(() => timers.length > 0, { interval: 1 });
  }
  expect(refreshedAfter).toEqual([after]);
  // After a failure it waits five minutes, not an interval.
  expect((await nextTimer()).ms).toBe(300_000);
  refresh.stop();
});

test('a refresh that fails is not repeated at once for the account facts that it has brought', async () => {
  const delays: number[] = [];
  const timers: (() => void)[] = [];
  vi.spyOn(clock, 'setTimer').mockImplementation((run, ms) => {
    delays.push(ms);
    timers.push(run);
    return () => {};
  });
  await setStorageEntries([['vl.v4.refresh.last.tv', '']]);
  let current = m3u('tv');
  const refresh = new AutoRefresh({
    getCurrentProfile: () => current,
    isLoadInFlight: () => false,
    async loadProfile() {
      current = { ...current, providerInfo: { channelsCount: 1 } };
      // The new facts are told while the load is still running, before its failure is known.
      refresh.follow(current);
      return { refreshFailed: true };
    },
  });
  refresh.follow(current);
  await vi.waitFor(() => expect(delays).toEqual([0]));
  timers[0]!();
  await vi.waitFor(() => expect(delays).toHaveLength(2));
  refresh.follow(current);
  // Behind whatever is read for another plan.
  await getStorageMap([]);
  // Gives a wrongly made second plan the time to add its delay, which would show up as a third
  // entry.
  await clock.yieldToUi();
  expect(delays).toEqual([0, 300_000]);
  refresh.stop();
});
