/*
 * Drives the TV sync screen in a browser page with the keys of a remote, and judges it by the
 * focus, the text and what is in view. `open` puts the screen on a navigation stack above a small
 * home page and hands over with the focus on Back, so each list of keys starts from there. The
 * scripted sync keeps an operation waiting until the test answers it, which lets a test look at
 * the screen in between. Its log tells which calls were really made.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { ScriptedProviderSync } from '../../../tests/stage/ScriptedProviderSync';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderSyncStatus } from '../../state/providerSync/ProviderSyncState';

// Static imports are evaluated before any statement of a module. Those below are awaited imports
// so that they load with the TV device already in place.
installShellDevice(androidTv());
const { ScriptedProviderSync: Sync, SYNC_STATUS } = await import('../../../tests/stage/ScriptedProviderSync');
const { SyncStage } = await import('../../../tests/stage/SyncStage');
const { resetTvFocusMemory } = await import('../../tv/focus/TvFocusMemory');
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { ProviderSyncScreenTV } = await import('./ProviderSyncScreenTV');

const Home = () => <Pressable accessibilityLabel="home" hasTVPreferredFocus style={{ height: 50 }} />;
/**
 * A provider on the device is what makes pairing ask for confirmation first.
 */
const PROVIDER: ProviderProfile = { id: 'a', name: 'Home', type: 'm3u', url: 'http://one.tv/list' };

/**
 * Does nothing until `open` replaces it, so the clean-up also works for a test that fails earlier.
 */
let unmount = () => {};
afterEach(() => {
  vi.useRealTimers();
  unmount();
  // Without this the next test could start with a focus remembered from the last one.
  resetTvFocusMemory();
});

async function open(sync: ScriptedProviderSync, profiles: ProviderProfile[] = []): Promise<void> {
  const page = document.body.appendChild(document.createElement('div'));
  // The fixed size gives the page real edges, on which `isInSight` depends.
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  // Set before the first render, so that a render that throws is cleaned up too.
  unmount = () => {
    root.unmount();
    page.remove();
  };
  const routes = [
    { name: 'Home', component: Home },
    { name: 'ProviderSync', component: () => <ProviderSyncScreenTV runtime={sync.runtime} /> },
  ];
  flushSync(() =>
    root.render(
      <SyncStage profiles={profiles} sync={sync}>
        <NavigationStack routes={routes} />
      </SyncStage>,
    ),
  );
  // Home must have had the focus before the screen opens, for Escape to be able to give it back.
  await hasFocus('home');
  rootNavigation.navigate('ProviderSync');
  await hasFocus('Back');
}

/**
 * The label counts first; a control without one, such as a digit, goes by its text.
 */
const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
const hasFocus = (name: string) => expect.poll(focused).toBe(name);
/**
 * Sends the keys without waiting in between and returns the focus right after the last one. Where
 * the focus moves later, as after an answer, a test has to wait with `hasFocus`.
 */
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
  return focused();
};
/**
 * Finds text anywhere in the page, even where it is scrolled out of view.
 */
const shows = (text: string) => document.body.textContent?.includes(text) === true;

/** Whether a text stands on the screen as it is scrolled. */
function isInSight(text: string): boolean {
  // Parents can have the same text as their child and come before it in the document, so the last
  // match is the innermost.
  const element = [...document.querySelectorAll('*')].findLast(({ textContent }) => textContent === text);
  const scroller = [...document.querySelectorAll('*')].find(
    (view) => view.contains(element ?? null) && getComputedStyle(view).overflowY === 'auto',
  );
  // The text has to lie fully between the top and bottom of the scrolling view. A missing text or
  // view counts as out of sight.
  const [inner, outer] = [element, scroller].map((view) => view?.getBoundingClientRect());
  return !!inner && !!outer && inner.top >= outer.top && inner.bottom <= outer.bottom;
}

test('what can be done is in reach at once, while the screen still looks at the cloud', async () => {
  const sync = new Sync(SYNC_STATUS.ready, true);
  const { providerSyncState, ...facts } = sync.published.get();
  // Replaced before `open`, because the screen starts its look when it appears. The promise never
  // settles, so the check is still marked as under way when the button is pressed.
  sync.operations.checkProviderSyncCloud = () => {
    const looking = { ...providerSyncState!, operationInProgress: 'check' } as const;
    sync.published.set({ ...facts, providerSyncState: looking });
    return new Promise(() => {});
  };
  await open(sync);
  expect(press('ArrowDown')).toBe('Synchronize now');
  press('Enter');
  await expect.poll(() => sync.log).toEqual(['sync']);
});

test('after an action nothing is offered or said that was true before it', async () => {
  const sync = new Sync(SYNC_STATUS.legacy);
  const { providerSyncState, ...facts } = sync.published.get();
  // Publishes a status together with a finished migration, and returns the result so that the
  // operation can resolve with it.
  const publish = (status: ProviderSyncStatus) => {
    const lastAction = { kind: 'migrate', result: { status: 'migrated', revision: 2 } } as const;
    sync.published.set({ ...facts, providerSyncState: { ...providerSyncState!, status, lastAction } });
    return lastAction.result;
  };
  let look = () => {};
  sync.operations.migrateProviderSyncBackup = () => {
    // The migration is already reported while the status still says legacy. This is the moment in
    // which an outdated offer could show.
    publish(SYNC_STATUS.legacy);
    return new Promise((resolve) => {
      look = () => resolve(publish(SYNC_STATUS.ready));
    });
  };
  await open(sync);
  expect(press('ArrowDown', 'ArrowDown')).toBe('Migrate older backup');
  press('Enter');
  await expect.poll(() => shows('The older backup was migrated')).toBe(true);
  expect([shows('Migrate older backup'), shows('An older encrypted backup can be migrated')]).toEqual([
    false,
    false,
  ]);
  // Brings the new status and ends the operation, after which the focus may move on.
  look();
  await hasFocus('Check backup');
});

test('the code that lets this TV in stays in sight, and the focus below it, until it is approved', async () => {
  const sync = new Sync(SYNC_STATUS.needsPairing);
  await open(sync, [PROVIDER]);
  expect(press('ArrowDown', 'ArrowDown')).toBe('Pair this device');
  press('Enter');
  await hasFocus('Cancel');
  expect(shows('Use the Google Drive version?'), 'it replaces what is here').toBe(true);
  // Enter on Cancel closes the dialog, and the empty log proves that no code was requested.
  press('Enter');
  await hasFocus('Pair this device');
  expect(sync.log).toEqual([]);

  // Only the interval and the date are faked. The timeouts stay real, since the polling of
  // `expect.poll` needs them to go on.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  press('Enter');
  await hasFocus('Cancel');
  press('ArrowRight', 'Enter');
  await expect.poll(() => sync.log).toEqual(['pair']);
  // 299.4 seconds are rounded up to 300, hence the 5:00 below.
  const expiresAt = Date.now() + 299_400;
  sync.answer({ result: { status: 'pairingCode', sessionId: 's', code: '48151623', expiresAt } });
  await hasFocus('Cancel pairing');
  expect([isInSight('4815 1623'), isInSight('Code expires in 5:00')]).toEqual([true, true]);
  for (let poll = 1; poll <= 4; poll += 1) {
    await vi.advanceTimersByTimeAsync(1_500);
    // The log holds the request for the code and one entry for each poll so far, so after the
    // first poll it has two.
    expect(sync.log.length).toBe(poll + 1);
    sync.answer({ result: { status: 'pairingPending', sessionId: 's', expiresAt } });
    expect(focused()).toBe('Cancel pairing');
  }
  // Four periods take 6 seconds: 293.4 are left, rounded up to 294, which reads 4:54.
  await expect.poll(() => isInSight('Code expires in 4:54')).toBe(true);

  // A fifth poll is now open. The success is published before that poll is answered, and the code
  // has to be gone already.
  await vi.advanceTimersByTimeAsync(1_500);
  const { providerSyncState, ...facts } = sync.published.get();
  const result = { status: 'pairingSuccessful', revision: 3 } as const;
  const lastAction = { kind: 'pair', result } as const;
  sync.published.set({ ...facts, providerSyncState: { ...providerSyncState!, lastAction } });
  await expect.poll(() => shows('Pairing successful.')).toBe(true);
  expect([shows('4815 1623'), shows('not paired with it')], 'before the next look at it').toEqual([
    false,
    false,
  ]);
  sync.answer({ result, status: SYNC_STATUS.ready });
  await hasFocus('Pair another device');
  expect([shows('Pairing successful.'), shows('4815 1623')]).toEqual([true, false]);
});

test('a code is typed with the remote alone, and can be put right when it was wrong', async () => {
  const sync = new Sync(SYNC_STATUS.ready);
  await open(sync);
  expect(press('ArrowDown', 'ArrowDown')).toBe('Pair another device');
  press('Enter', 'ArrowDown', 'ArrowDown');
  expect(focused()).toBe('2');
  // From 2 the keys go to 1, then down and across to 9, which is entered twice: 2199.
  press(
    'Enter',
    'ArrowLeft',
    'Enter',
    'ArrowDown',
    'ArrowDown',
    'ArrowRight',
    'ArrowRight',
    'Enter',
    'Enter',
  );
  expect([focused(), isInSight('2199')]).toEqual(['9', true]);
  press('ArrowDown');
  expect(focused(), 'too short to be approved').toBe('0');
  // Four zeros complete 21990000, and with eight digits the way down reaches the approval.
  press('Enter', 'Enter', 'Enter', 'Enter', 'ArrowUp', 'ArrowRight', 'ArrowDown');
  expect([focused(), isInSight('2199 0000')]).toEqual(['Approve pairing', true]);
  press('Enter');
  // The focus waits on the entry while the approval is open and stays there after the refusal,
  // ready for a correction.
  await hasFocus('Enter 8-digit pairing code');
  sync.answer({ result: { status: 'blocked', reason: 'tooManyAttempts', retryAfterSeconds: 30 } });
  await expect.poll(() => shows('Try again in 30 seconds.')).toBe(true);
  expect(focused()).toBe('Enter 8-digit pairing code');

  // No digit is typed again, so the equal entries in the log show that the refusal kept the code.
  press('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight', 'Enter');
  await expect.poll(() => sync.log).toEqual(['approve 21990000', 'approve 21990000']);
  sync.answer({ result: { status: 'pairingApproved', sessionId: 's', expiresAt: 0 } });
  await hasFocus('Pair another device');
  expect(shows('2199 0000')).toBe(false);
});

test('the digits of the remote write the code, too', async () => {
  const sync = new Sync(SYNC_STATUS.ready);
  await open(sync);
  // The fifth digit is one too many and Backspace takes it away; four zeros then make 21990000.
  // The last of them brings the focus to the approval without an arrow key.
  press('ArrowDown', 'ArrowDown', 'Enter', 'ArrowDown', ...'21999', 'Backspace', ...'0000');
  await hasFocus('Approve pairing');
  expect(isInSight('2199 0000')).toBe(true);
});

test('a dialog gives the focus back, and what it starts leads on from there', async () => {
  const sync = new Sync(SYNC_STATUS.ready, true);
  await open(sync);
  press('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown');
  expect(focused()).toBe('Advanced actions');
  press('Enter', 'ArrowDown', 'ArrowDown');
  expect(focused()).toBe('Delete Google Drive backup');
  // Enter presses Cancel and Escape leaves the dialog; both have to lead back to the button that
  // opened it.
  for (const wayOut of ['Enter', 'Escape']) {
    press('Enter');
    await hasFocus('Cancel');
    press(wayOut);
    await hasFocus('Delete Google Drive backup');
  }
  press('Enter');
  await hasFocus('Cancel');
  press('ArrowRight', 'Enter');
  // While the deletion runs the focus rests on Back. The failed attempt then gives it to the
  // advanced actions, not to the button inside them.
  await hasFocus('Back');
  sync.answer({ result: { status: 'blocked', reason: 'network' } });
  await hasFocus('Advanced actions');
  // The dialog was opened three times but confirmed once, so there is a single deletion.
  expect(sync.log).toEqual(['delete']);

  press('ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowUp');
  expect(focused()).toBe('Synchronize now');
  press('Enter');
  await hasFocus('Back');
  sync.answer({ result: { status: 'upToDate', revision: 3 } });
  await hasFocus('Synchronize now');
  press('Escape');
  await hasFocus('home');
});

test('from a new backup the focus goes nowhere but to its check: the page would stay where it has been', async () => {
  const sync = new Sync(SYNC_STATUS.empty);
  await open(sync);
  expect(press('ArrowDown', 'ArrowDown')).toBe('Create new backup');
  press('Enter');
  await hasFocus('Cancel');
  press('ArrowRight', 'Enter');
  await hasFocus('Back');
  // Collects each stop of the focus after the answer. Waiting for the last one alone would miss a
  // detour on the way, and Back is absent because it had the focus before the listener was added.
  const way: unknown[] = [];
  const follow = () => way.push(focused());
  document.addEventListener('focusin', follow);
  sync.answer({ result: { status: 'created', revision: 1 }, status: SYNC_STATUS.ready });
  await hasFocus('Check backup');
  document.removeEventListener('focusin', follow);
  expect(way).toEqual(['Check backup']);
});

test('signing in leads to the backup that is there', async () => {
  const sync = new Sync(SYNC_STATUS.signedOut);
  await open(sync);
  expect(press('ArrowDown')).toBe('Connect Google Drive');
  press('Enter');
  await expect.poll(() => sync.log).toEqual(['authorize']);
  sync.answer({});
  await expect.poll(() => shows('Connection cancelled.')).toBe(true);
  // The page that asks for consent may be closed without an answer.
  press('Enter');
  await expect.poll(() => shows('Connection cancelled.')).toBe(false);
  // The second press comes while the first sign-in still waits for consent, so a third request
  // goes out.
  expect(press('Enter')).toBe('Connect Google Drive');
  await expect.poll(() => sync.log.length).toBe(3);
  // The first answer ends the replaced sign-in, which must leave no trace; the second belongs to
  // the latest and brings the status.
  sync.answer({});
  sync.answer({ status: SYNC_STATUS.remoteChanged });
  await hasFocus('Check backup');
  expect(press('ArrowDown')).toBe('Restore backup');
});

test('after a time without network nobody has to sign in anew', async () => {
  const sync = new Sync(SYNC_STATUS.offline, true);
  // The spy has to be there before the screen opens, as the opening look is the first of the two
  // calls. The second follows the press, and the empty log shows that no consent was asked for.
  const look = vi.spyOn(sync.operations, 'checkProviderSyncCloud');
  await open(sync);
  expect(press('ArrowDown')).toBe('Connect Google Drive');
  press('Enter');
  await expect.poll(() => look.mock.calls.length).toBe(2);
  expect(sync.log).toEqual([]);
});
