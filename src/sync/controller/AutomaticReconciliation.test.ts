import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appLifecycle } from '../../native/appLifecycle';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncRemoteState } from '../../state/providerSync/ProviderSyncState';
import { AutomaticReconciliation } from './AutomaticReconciliation';

const readable: ProviderSyncRemoteState = {
  status: 'authenticatedReadable',
  format: 'final-v5',
  revision: 1,
};
const upToDate: ProviderSyncResult = { status: 'upToDate', revision: 1 };
const uploaded: ProviderSyncResult = { status: 'uploaded', revision: 2 };

const HOUR = 3_600_000;

let returnToForeground: () => void;

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  vi.spyOn(appLifecycle, 'subscribe').mockImplementation((run) => {
    returnToForeground = () => run('active');
    return () => {};
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Gives what is done, with the second in which it is. */
function begin({
  check = readable,
  pass = upToDate,
  isEnabled = true,
  hasNews = false,
  isBusy = () => false,
}: {
  check?: ProviderSyncRemoteState;
  pass?: ProviderSyncResult;
  isEnabled?: boolean;
  hasNews?: boolean;
  isBusy?(): boolean;
}) {
  const done: string[] = [];
  const tell = (what: string) => done.push(`${what} ${Date.now() / 1000}`);
  const reconciliation = new AutomaticReconciliation({
    async check() {
      tell('check');
      return check;
    },
    goesOnByItself: () => isEnabled,
    isEnabled: () => isEnabled,
    mayPass: async () => true,
    hasNews: () => hasNews,
    isBusy,
    async pass() {
      tell('pass');
      return pass;
    },
  });
  reconciliation.start();
  return { done, reconciliation };
}

test.each<[string, Parameters<typeof begin>[0], string]>([
  ['all is well', {}, 'check 0, pass 0'],
  ['the cloud cannot be reached', { check: blocked('network') }, 'check 0, check 5, check 20, check 65'],
  [
    'the cloud breaks off',
    { pass: blocked('network') },
    'check 0, pass 0, check 5, pass 5, check 10, pass 10',
  ],
  ['something was uploaded', { pass: uploaded }, 'check 0, pass 0, check 30'],
  [
    'another device writes over what was uploaded',
    { pass: uploaded, hasNews: true },
    'check 0, pass 0, check 30, pass 30, check 60, pass 60',
  ],
  ['a decision is due', { pass: blocked('conflict') }, 'check 0, pass 0'],
  ['the account is gone', { check: blocked('accountUnavailable') }, 'check 0'],
  ['the cloud is empty', { check: { status: 'empty' } }, 'check 0'],
  ['sync is off', { isEnabled: false }, 'check 0'],
])('when %s', async (_, world, expected) => {
  const { done, reconciliation } = begin(world);
  await vi.advanceTimersByTimeAsync(200_000);
  reconciliation.stop();
  expect(done.slice(0, 6).join(', ')).toBe(expected);
});

test('what has kept somebody from the cloud for a moment is tried again', async () => {
  const { done, reconciliation } = begin({});
  await vi.advanceTimersByTimeAsync(1_000);
  reconciliation.follow(blocked('serviceNotEnabled'));
  reconciliation.follow(blocked('conflict'));
  await vi.advanceTimersByTimeAsync(100_000);
  expect(done).toEqual(['check 0', 'pass 0', 'check 6', 'pass 6']);
});

test('whoever comes back to the app waits for no retry, and one that has ended begins nothing', async () => {
  const { done, reconciliation } = begin({ check: blocked('network') });
  await vi.advanceTimersByTimeAsync(6_000);
  returnToForeground();
  await vi.advanceTimersByTimeAsync(6_000);
  expect(done).toEqual(['check 0', 'check 5', 'check 6', 'check 11']);
  reconciliation.stop();
  reconciliation.restart();
  await vi.advanceTimersByTimeAsync(200_000);
  expect(done).toHaveLength(4);
});

test('a television that is left on looks each hour, after a night of sleep at once, and never during a film', async () => {
  let isWatching = false;
  const { done, reconciliation } = begin({ isBusy: () => isWatching });
  const checksAfter = async (hours: number) => {
    await vi.advanceTimersByTimeAsync(hours * HOUR);
    return done.splice(0).filter((each) => each.startsWith('check')).length;
  };
  expect(await checksAfter(2.5)).toBe(3);
  vi.setSystemTime(Date.now() + 8 * HOUR);
  expect(await checksAfter(0.1)).toBe(1);
  isWatching = true;
  expect(await checksAfter(3)).toBe(0);
  isWatching = false;
  expect(await checksAfter(0.1)).toBe(1);
  reconciliation.stop();
  expect(await checksAfter(2)).toBe(0);
});
