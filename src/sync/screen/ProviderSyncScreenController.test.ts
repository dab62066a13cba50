/*
 * Tests the controller without a screen, on fake timers and against a scripted sync. A test calls
 * a method, hands over the outcome of the waiting operation with `sync.answer`, and compares the
 * published state and the log of calls. The clock starts at 0, so an expiry time reads as
 * milliseconds since the start of the test. Polls come from a repeating timer of 1,500 ms, which
 * is why time is mostly moved in such steps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScriptedProviderSync, SYNC_STATUS } from '../../../tests/stage/ScriptedProviderSync';
import { type AppStateName, appLifecycle } from '../../native/appLifecycle';
import type { ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { ProviderSyncScreenController } from './ProviderSyncScreenController';
import { formatProviderSyncPairingInput } from './pairingCode';

let sync: ScriptedProviderSync;
let controller: ProviderSyncScreenController;
/**
 * Set when the controller subscribes to the app's lifecycle, which happens once a code is shown. A
 * test must therefore call `showCode` before it uses this.
 */
let leaveTo: (state: AppStateName) => void;

/**
 * Read anew at each use, because a change puts a new state object in place of the old one.
 */
const state = () => controller.published.get();
const refuse = (reason: 'network' | 'pairingFailed'): ProviderSyncResult => ({ status: 'blocked', reason });

beforeEach(async () => {
  vi.useFakeTimers({ now: 0 });
  // Keeps the listener so that a test can send the app away. The empty function is needed because
  // the controller calls it when the session stops.
  vi.spyOn(appLifecycle, 'subscribe').mockImplementation((run) => {
    leaveTo = run;
    return () => {};
  });
  sync = new ScriptedProviderSync(SYNC_STATUS.needsPairing);
  controller = new ProviderSyncScreenController(sync.runtime, sync.operations);
  controller.start();
});
afterEach(() => {
  // Ends the session while the fake timers that run its polls are still installed.
  controller.end();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * The request has to be waiting before it is answered, so its promise is awaited last. The code
 * expires at 299,400 ms, and 299.4 seconds are rounded up to 300. Emptying the log drops the
 * request itself, so what follows begins with the first poll.
 */
async function showCode(): Promise<void> {
  const shown = controller.startPairing();
  const result = { status: 'pairingCode', sessionId: 's', code: '12345678', expiresAt: 299_400 } as const;
  sync.answer({ result });
  expect(await shown).toBe(true);
  sync.log.length = 0;
}

test('a code stays on the screen until it is approved', async () => {
  await showCode();
  expect(state()).toMatchObject({ expiresInSeconds: 300, pairingSession: { code: '12345678' } });
  // Ticks fall at 1,500, 3,000 and 4,500 ms, but the first poll is still unanswered and holds back
  // the other two. 294.9 seconds are left, shown as 295.
  await vi.advanceTimersByTimeAsync(4_500);
  expect([sync.log, state().expiresInSeconds], 'one look at a time').toEqual([['poll s'], 295]);

  // Waiting is not published as news, so the result is still the one that brought the code.
  sync.answer({ result: { status: 'pairingPending', sessionId: 's', expiresAt: 299_400 } });
  await vi.advanceTimersByTimeAsync(1_500);
  expect(state().pairingResult).toMatchObject({ status: 'pairingCode' });
  // A lost network is published but does not end the session, so the next tick polls again.
  sync.answer({ result: refuse('network') });
  await vi.advanceTimersByTimeAsync(1_500);
  expect(state()).toMatchObject({ pairingSession: { sessionId: 's' }, pairingResult: refuse('network') });
  sync.answer({ result: { status: 'pairingPending', sessionId: 's', expiresAt: 299_400 } });
  await vi.advanceTimersByTimeAsync(1_500);
  expect(state().pairingResult, 'the network is back').toMatchObject({ status: 'pairingPending' });
  // Success on the fourth poll stops the timer: six more periods add nothing to the log.
  sync.answer({ result: { status: 'pairingSuccessful', revision: 3 } });
  await vi.advanceTimersByTimeAsync(9_000);
  expect([sync.log.length, state().pairingSession]).toEqual([4, null]);
});

test('a code that has become useless gives way to the next one', async () => {
  await showCode();
  await vi.advanceTimersByTimeAsync(60_000);
  const result = { status: 'pairingCode', sessionId: 'next', code: '87654321', expiresAt: 360_000 } as const;
  // This answers the poll sent at 1,500 ms. The new session replaces the old one under the same
  // timer, and at 61,500 ms its 298.5 remaining seconds are shown as 299.
  sync.answer({ result });
  await vi.advanceTimersByTimeAsync(1_500);
  expect(state()).toMatchObject({ expiresInSeconds: 299, pairingSession: { code: '87654321' } });
  expect(sync.log).toEqual(['poll s', 'poll next']);
});

test('a code ends with its time, with the person, and with the app out of sight', async () => {
  await showCode();
  // The tick at 300,000 ms finds no time left, cancels the session and reports the expiry,
  // although the first poll is still open.
  await vi.advanceTimersByTimeAsync(300_000);
  expect(sync.log).toEqual(['poll s', 'cancel s']);
  expect(state()).toMatchObject({
    pairingSession: null,
    pairingResult: { status: 'blocked', reason: 'pairingExpired' },
  });
  sync.answer({ result: refuse('pairingFailed') });
  await vi.advanceTimersByTimeAsync(0);
  expect(state().pairingResult, 'no news of a code that is gone').toMatchObject({ reason: 'pairingExpired' });

  for (const end of [() => controller.cancelPairing(), () => leaveTo('background')]) {
    // The clock stands at 300,000 ms by now, past the expiry of the code that `showCode` hands
    // out.
    vi.setSystemTime(0);
    await showCode();
    end();
    expect(sync.log).toEqual(['cancel s']);
    expect(state()).toMatchObject({ pairingSession: null, pairingResult: null, isPairingCancelled: true });
  }
});

test('a pairing that was cancelled too late says that it has happened', async () => {
  await showCode();
  // One period puts a poll on its way. It must be open before the cancelling, because without a
  // session none is sent.
  await vi.advanceTimersByTimeAsync(1_500);
  controller.cancelPairing();
  sync.answer({ result: { status: 'pairingSuccessful', revision: 3 } });
  await vi.advanceTimersByTimeAsync(0);
  expect(state()).toMatchObject({
    isPairingCancelled: false,
    pairingResult: { status: 'pairingSuccessful' },
  });
});

test('eight digits let another device in', async () => {
  controller.togglePairingInput();
  controller.setPairingInput('12-34 5a');
  expect(formatProviderSyncPairingInput(state().pairingInput)).toBe('1234 5');
  await controller.approvePairing();
  // Five digits are too few, so `approvePairing` returns before it calls the operation.
  expect(sync.log).toEqual([]);
  // The x is dropped, and so is the 9, as eight digits are there already. Removing one from
  // 12345678 and adding 0 gives 12345670.
  for (const digit of ['6', 'x', '7', '8', '9']) controller.appendPairingDigit(digit);
  controller.removePairingDigit();
  controller.appendPairingDigit('0');
  expect(formatProviderSyncPairingInput(state().pairingInput)).toBe('1234 5670');

  // A refusal leaves the entry open with its digits, so the second round can send the same code
  // again; approval empties and closes it.
  for (const status of ['refused', 'pairingApproved'] as const) {
    const approval = controller.approvePairing();
    const approved = { status: 'pairingApproved', sessionId: 'o', expiresAt: 1 } as const;
    sync.answer({ result: status === 'refused' ? refuse('pairingFailed') : approved });
    await approval;
    expect([state().showPairingInput, state().pairingInput]).toEqual(
      status === 'refused' ? [true, '12345670'] : [false, ''],
    );
  }
  expect(sync.log).toEqual(['approve 12345670', 'approve 12345670']);
});

test('signing in is told apart from giving up, and from a failure', async () => {
  // Without a status the scripted sign-in ends as one that the person gave up.
  const signIn = async (status?: typeof SYNC_STATUS.ready) => {
    const end = controller.authorize();
    expect(state()).toMatchObject({ isAuthorizing: true, authorizationNotice: null });
    sync.answer({ status });
    await end;
    return [state().isAuthorizing, state().authorizationNotice];
  };
  expect(await signIn()).toEqual([false, 'cancelled']);
  expect(await signIn(SYNC_STATUS.ready)).toEqual([false, null]);
  expect(sync.log).toEqual(['authorize', 'authorize']);
  expect(sync.published.get().providerSyncState?.status.kind).toBe('ready');

  // A plain error has no code for cancelling, so it counts as a failure. The next `run` clears
  // that notice.
  const broken = { ...sync.runtime, authorize: () => Promise.reject(new Error('no network')) };
  const other = new ProviderSyncScreenController(broken, sync.operations);
  await other.authorize();
  expect(other.published.get().authorizationNotice).toBe('failed');
  await other.run('checkProviderSyncCloud');
  expect(other.published.get().authorizationNotice).toBe(null);
});

test('whoever has closed the page that asks for consent can open another one at once', async () => {
  const first = controller.authorize();
  expect(state().awaitsConsent).toBe(true);
  // Allowed because the first is only waiting for consent. It becomes the latest sign-in, so the
  // end of the first publishes no notice.
  void controller.authorize();
  expect(sync.log).toEqual(['authorize', 'authorize']);
  // The device ends the first.
  sync.answer({});
  await first;
  expect(state()).toMatchObject({ isAuthorizing: true, awaitsConsent: true, authorizationNotice: null });

  const look = vi.spyOn(sync.operations, 'checkProviderSyncCloud');
  // A look that never ends holds the second sign-in in the stage after consent, where a further
  // call has to return without asking.
  look.mockImplementation(() => new Promise(() => {}));
  sync.answer({ status: SYNC_STATUS.ready });
  await vi.waitFor(() => expect(look).toHaveBeenCalled());
  void controller.authorize();
  expect([state().awaitsConsent, sync.log.length], 'there is nothing left to ask').toEqual([false, 2]);
});
