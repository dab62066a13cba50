/*
 * Drives the real PIN screen with remote keys inside a small navigation stack, from the startup
 * check on the home route to the stored result. A fresh `ParentalController` per test feeds the
 * contexts, while module variables hold the flags that the home route and the controller's
 * callback write. Tests call `start` first, then press keys and wait for the focus, as much of the
 * movement and all of the storing is asynchronous. The device must be installed before the
 * application modules are imported.
 */
import { useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page as viewer } from 'vitest/browser';
import { androidTv } from '../../../../tests/androidTv';
import { memoryKeyValueStore } from '../../../../tests/memoryKeyValueStore';
import { installShellDevice } from '../../../../tests/stage/installShellDevice';
import type { KeyValueStore } from '../../../native/keyValueStore';
import type { IPTVParentalValue } from '../../../state/contexts/contextValues';

/**
 * While true, each write to the store rejects. The test that sets it must clear it again, because
 * `beforeEach` does not.
 */
let isDiskFull = false;
const store = memoryKeyValueStore();
const keyValueStore: KeyValueStore = {
  ...store,
  setItem: async (key, text) => {
    if (isDiskFull) throw new Error('disk full');
    return store.setItem(key, text);
  },
};
// The key-value store is handed over here, before the imports below, so that modules which read
// the device while loading find it in place.
installShellDevice(androidTv(), { keyValueStore });
const { translationService } = await import('../../../core/i18n/translationService');
const { ThemeProvider } = await import('../../../core/theme/ThemeProvider');
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation, useIsFocused, useNavigation } =
  await import('../../../ui/ui');
const { ParentalController } = await import('../../../state/parental/ParentalController');
const { IPTVLibraryAdultContentContext, IPTVParentalContext } = await import(
  '../../../state/contexts/iptvContexts'
);
const { useHomeStartupChecks } = await import('../../shell/startupChecks/useHomeStartupChecks');
const { getTvFocusMemory } = await import('../../../tv/focus/TvFocusMemory');
const { getPlayerFrame } = await import('../../../state/playback/playerFrame');
const { playerPresentation } = await import('../../../state/playback/playerPresentation');
const { PinSetupScreenTV } = await import('./PinSetupScreenTV');

let parental: InstanceType<typeof ParentalController>;
let hasAdultContent = true;
/**
 * A plain variable, not React state: setting it renders nothing, but the tests can read it
 * directly.
 */
let isChecked = false;
/**
 * Counts the calls of the callback given to the controller in `start`.
 */
let protectedTargets = 0;

/**
 * Runs the real startup checks behind a single focusable element, so that a library with adult
 * content and no PIN leads to the PIN route by itself.
 */
function Home() {
  const navigation = useNavigation();
  useHomeStartupChecks({
    t: translationService.t,
    isOnTop: useIsFocused(),
    isInitializing: false,
    isLoading: false,
    currentProfile: { id: 'a', name: 'A', type: 'm3u' },
    pin: useSyncExternalStore(parental.published.subscribe, parental.published.get).pin,
    hasAdultContent,
    hasCheckedOnStartup: isChecked,
    setHasCheckedOnStartup: (checked) => {
      isChecked = checked;
    },
    navigateToPinSetup: () => navigation.navigate('PinSetup'),
  });
  return <Pressable accessibilityLabel="home" hasTVPreferredFocus style={{ height: 50 }} />;
}
const routes = [
  { name: 'Home', component: Home },
  { name: 'PinSetup', component: PinSetupScreenTV },
];
/**
 * Spreading the controller copies only its own properties; the published state comes after it and
 * wins where names coincide. Subscribing here renders the contexts anew whenever the controller
 * publishes.
 */
function Stage() {
  const published = useSyncExternalStore(parental.published.subscribe, parental.published.get);
  return (
    <ThemeProvider>
      <IPTVLibraryAdultContentContext value={{ hasAdultContent }}>
        <IPTVParentalContext value={{ ...parental, ...published } as IPTVParentalValue}>
          <NavigationStack routes={routes} />
        </IPTVParentalContext>
      </IPTVLibraryAdultContentContext>
    </ThemeProvider>
  );
}

let root: ReturnType<typeof createRoot>;
let page: HTMLElement;
beforeEach(() => {
  page = document.body.appendChild(document.createElement('div'));
  // A flex container of full height gives the screens a real area to fill, which focus movement
  // and the layout measurement depend on.
  Object.assign(page.style, { display: 'flex', height: '100vh' });
  root = createRoot(page);
  isChecked = false;
  protectedTargets = 0;
});
afterEach(() => {
  root.unmount();
  page.remove();
});

/**
 * The order matters: the library flag and an optional PIN are set before the first render, because
 * the startup check reads both. Null for the two stored values makes the controller begin without
 * a PIN, whatever an earlier test wrote to the shared store.
 */
async function start(options: { pin?: string; adult: boolean }): Promise<void> {
  parental = new ParentalController(async () => {
    protectedTargets += 1;
  });
  hasAdultContent = options.adult;
  await parental.loadParentalFromStorage({ storedPin: null, lockedJson: null });
  if (options.pin) await parental.setPinCode(options.pin);
  flushSync(() => root.render(<Stage />));
  await expect.poll(() => rootNavigation.isReady()).toBe(true);
}
const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
/** With the focus on the keypad's "1" or on its way there. */
const enter = (digits: number) => press(...Array(digits).fill('Enter'));
const route = () => rootNavigation.getCurrentRoute()?.name;
/** The text of the alert that has the focus; OK closes it. */
async function alertSays(text: string): Promise<void> {
  await expect.poll(() => document.querySelector('[role=alertdialog]')?.textContent).toContain(text);
  await expect.poll(focused).toBe('OK');
  press('Enter');
  // Waits until the dialog is gone, so that the next keys reach the form and not the alert.
  await expect.poll(() => document.querySelector('[role=alertdialog]')).toBeNull();
}

test('the keypad stands beside the small player', async () => {
  await viewer.viewport(960, 540);
  await start({ adult: true });
  await expect.poll(focused).toBe('New PIN');
  playerPresentation.dispatch({ type: 'open', params: {} });
  // Flushed so that the form has made room for the small player before the keypad is measured.
  flushSync(() => playerPresentation.dispatch({ type: 'minimize' }));
  const { right } = document.querySelector('[aria-label=Delete]')!.getBoundingClientRect();
  const insets = { top: 0, right: 0, bottom: 0, left: 0 };
  expect(right).toBeLessThan(getPlayerFrame('mini', true, { width: 960, height: 540, insets }).left);
  // The presentation is shared by the whole module, so a player left open would still be there in
  // the next test.
  flushSync(() => playerPresentation.dispatch({ type: 'stop' }));
});

test('a library with adult content lets nobody past without a PIN, nor with one that was not stored', async () => {
  await start({ adult: true });
  await expect.poll(focused).toBe('New PIN');
  // Neither the back key nor a direct navigation may leave, and the startup check must not count
  // as done.
  press('Escape');
  rootNavigation.navigate('Home');
  expect([route(), isChecked]).toEqual(['PinSetup', false]);

  press('ArrowDown');
  expect(focused()).toBe('1');
  // Fills the first field with 1111. The keypad keeps the focus, so one step to the right enters
  // 2222 as the confirmation, and the full pair sends the focus to the submit button.
  enter(4);
  press('ArrowRight');
  enter(4);
  await expect.poll(focused).toBe('Save PIN code');
  press('Enter');
  await alertSays('PINs do not match.');

  // The confirmation was the last to be filled: the delete key empties it.
  press('ArrowUp');
  expect(focused()).toBe('Confirm PIN');
  press('ArrowDown', 'ArrowRight', 'ArrowRight', 'ArrowDown', 'ArrowDown', 'ArrowDown');
  expect(focused()).toBe('Delete');
  // Four deletions turn 2222 into an empty confirmation while 1111 stays. The next four digits
  // therefore go to the second field, the only one with room.
  enter(4);
  press('ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowLeft', 'ArrowLeft');
  enter(4);
  await expect.poll(focused).toBe('Save PIN code');
  isDiskFull = true;
  press('Enter');
  await alertSays('Unknown error');
  isDiskFull = false;
  // The failed write must leave no PIN behind and keep the screen open. The entry survives, so
  // pressing submit again is enough.
  expect([route(), parental.published.get().pin]).toEqual(['PinSetup', null]);
  press('Enter');
  await alertSays('PIN code configured successfully.');
  await expect.poll(() => [route(), isChecked]).toEqual(['Home', true]);
});

test('the digits of the remote fill the fields from wherever the focus is, and begin anew after a fault', async () => {
  await start({ adult: true });
  await expect.poll(focused).toBe('New PIN');
  // 1119 fills the first field, and Backspace makes it 111. The 8 then completes it to 1118, which
  // hands over to the confirmation.
  press(...'1119', 'ArrowUp', 'Backspace');
  expect(focused()).toBe('New PIN');
  press('8');
  await expect.poll(focused).toBe('Confirm PIN');
  // Who has seen the wrong digit only now need not go back to its field.
  press('Backspace');
  await expect.poll(focused).toBe('New PIN');
  press('2');
  await expect.poll(focused).toBe('Confirm PIN');
  press('ArrowDown', ...'1113');
  await expect.poll(focused).toBe('Save PIN code');
  press('Enter');
  await alertSays('PINs do not match.');
  // The refused pair 1112 and 1113 is dropped as a whole, and this digit becomes the first of a
  // new entry. The seven that follow complete 1112 and then 1112 again.
  press('1');
  await expect.poll(focused).toBe('New PIN');
  press(...'1121112');
  await expect.poll(focused).toBe('Save PIN code');
  press('Enter');
  await alertSays('PIN code configured successfully.');

  rootNavigation.navigate('PinSetup', { intent: 'unlockAdult' });
  for (const [pin, isUnlocked] of [
    ['1111', false],
    ['1112', true],
  ] as const) {
    // The first round begins on the field, the second on the submit button that the alert gave the
    // focus back to.
    await expect.poll(focused).toMatch(/PIN Code|Unlock adult content/);
    press(...pin, 'Enter');
    if (!isUnlocked) await alertSays('Incorrect PIN code.');
  }
  await expect.poll(() => parental.published.get().isAdultUnlocked).toBe(true);
});

test('opened to unlock, it closes by itself; leaving it during the check leaves everything locked', async () => {
  await start({ pin: '1111', adult: true });
  await expect.poll(focused).toBe('home');
  const open = () =>
    rootNavigation.navigate('PinSetup', { intent: 'unlockAdult', returnFocusKey: 'adult-visibility' });
  open();
  await expect.poll(focused).toBe('PIN Code');
  press('ArrowUp');
  expect(focused()).toBe('Unlock adult content');
  press('Enter');
  await alertSays('Incorrect PIN code.');
  press('ArrowUp', 'ArrowDown');
  enter(4);
  await expect.poll(focused).toBe('Unlock adult content');
  // Both keys are sent without waiting in between, so the screen is left while the PIN is still
  // being checked. A correct PIN must then unlock nothing.
  press('Enter', 'Escape');
  await expect.poll(focused).toBe('home');
  expect(parental.published.get().isAdultUnlocked).toBe(false);

  open();
  await expect.poll(focused).toBe('PIN Code');
  press('ArrowDown');
  enter(4);
  await expect.poll(focused).toBe('Unlock adult content');
  press('Enter');
  await expect.poll(focused).toBe('home');
  expect(parental.published.get().isAdultUnlocked).toBe(true);
  // The key passed when opening must reach the focus memory, so that the screen below can put the
  // focus back on the control that opened this one.
  expect(getTvFocusMemory().restoreFocusTarget).toBe('adult-visibility');
});

test('the first PIN protects what waited for it; removing it takes the old one', async () => {
  await start({ adult: false });
  parental.queueLibraryProtectionTarget({ type: 'category', section: 'vod', categoryKey: 'vod:group:A' });
  rootNavigation.navigate('PinSetup');
  await expect.poll(focused).toBe('New PIN');
  press('ArrowDown');
  // Eight presses of the same key fill both fields, as the keypad keeps the focus when the first
  // one is full.
  enter(8);
  await expect.poll(focused).toBe('Save PIN code');
  press('Enter');
  await alertSays('PIN code configured successfully.');
  // Without adult content the screen stays open after saving, and the queued category has been
  // handed to the callback exactly once.
  expect([route(), protectedTargets]).toEqual(['PinSetup', 1]);

  await expect.poll(focused).toBe('Current PIN');
  press('ArrowUp', 'Enter');
  await alertSays('Incorrect PIN code.');
  press('ArrowUp', 'ArrowUp');
  expect(focused()).toBe('Current PIN');
  press('ArrowDown');
  // Only the current PIN is entered. With the new one empty, submitting removes the PIN.
  enter(4);
  press('ArrowLeft', 'ArrowUp');
  expect(focused()).toBe('Save PIN code');
  press('Enter');
  await alertSays('PIN code removed.');
  expect(parental.published.get().pin).toBeNull();
  press('Escape');
  await expect.poll(route).toBe('Home');
});
