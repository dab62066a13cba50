import bcrypt from 'bcryptjs';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { LOCKED_CHANNELS_KEY, PIN_STORAGE_KEY } from '../../core/storage/storageKeys';
import type { LibraryCustomizationTarget } from '../../library/customization/customizationTypes';
import { ParentalController } from './ParentalController';
import { verifyPinCode } from './pinHash';
import { isFourDigitPin, sanitizePinInput } from './pinRules';

const HOUR = 3_600_000;

beforeEach(async () => {
  vi.restoreAllMocks();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await AsyncStorage.clear();
});

async function start(protect: (target: LibraryCustomizationTarget) => Promise<void> = async () => {}) {
  const controller = new ParentalController(protect);
  const [storedPin, lockedJson] = await Promise.all([
    AsyncStorage.getItem(PIN_STORAGE_KEY),
    AsyncStorage.getItem(LOCKED_CHANNELS_KEY),
  ]);
  await controller.loadParentalFromStorage({ storedPin, lockedJson });
  return controller;
}

test('a PIN outlives a restart, the unlocked state does not', async () => {
  const first = await start();
  expect(await first.unlockAdultContent('1234')).toBe(false);
  expect(await first.setPinCode('12345')).toBe(false);
  expect(await first.setPinCode('1234')).toBe(true);
  expect(await first.unlockAdultContent('4321')).toBe(false);
  expect(await first.unlockAdultContent('1234')).toBe(true);
  expect(first.published.get()).toMatchObject({ isAdultUnlocked: true });
  expect(await AsyncStorage.getItem(PIN_STORAGE_KEY)).toMatch(/^sha256:v1:[0-9a-f]{32}:[0-9a-f]{64}$/);

  const second = await start();
  expect(second.published.get().isAdultUnlocked).toBe(false);
  expect(await second.unlockAdultContent('1234')).toBe(true);
  expect(await second.setPinCode(null)).toBe(true);
  expect(second.published.get()).toMatchObject({ pin: null, isAdultUnlocked: false });
  expect((await start()).published.get().pin).toBeNull();
});

test('where the app never ends, adult content is locked again after an evening, but never while it plays', async () => {
  let isPlaying: boolean | Error = false;
  const controller = new ParentalController(
    async () => {},
    async () => {
      if (isPlaying instanceof Error) throw isPlaying;
      return isPlaying;
    },
  );
  await controller.loadParentalFromStorage({ storedPin: null, lockedJson: null });
  await controller.setPinCode('1234');
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const isUnlockedAfter = async (hours: number) => {
    await vi.advanceTimersByTimeAsync(hours * HOUR);
    return controller.published.get().isAdultUnlocked;
  };
  /** Its timers sleep with it. */
  const sleep = (hours: number) => vi.setSystemTime(Date.now() + hours * HOUR);

  await controller.unlockAdultContent('1234');
  expect([await isUnlockedAfter(5.9), await isUnlockedAfter(0.2)]).toEqual([true, false]);

  await controller.unlockAdultContent('1234');
  sleep(9);
  expect(await isUnlockedAfter(0.02)).toBe(false);

  // Unlocked at one in the night; at half past six the children are up.
  await controller.unlockAdultContent('1234');
  sleep(0.2);
  expect(await isUnlockedAfter(0.1)).toBe(true);
  sleep(5.2);
  expect(await isUnlockedAfter(0.003)).toBe(false);

  // A clock that is put back makes no evening longer.
  await controller.unlockAdultContent('1234');
  sleep(-9);
  expect([await isUnlockedAfter(5.9), await isUnlockedAfter(0.2)]).toEqual([true, false]);
  // Nor does one that is put back after a film.
  await controller.unlockAdultContent('1234');
  isPlaying = true;
  expect(await isUnlockedAfter(1)).toBe(true);
  isPlaying = false;
  sleep(-9);
  expect([await isUnlockedAfter(4.9), await isUnlockedAfter(0.2)]).toEqual([true, false]);

  // A film, a pause of ten minutes, and the rest of it.
  await controller.unlockAdultContent('1234');
  isPlaying = true;
  expect(await isUnlockedAfter(7)).toBe(true);
  isPlaying = false;
  expect(await isUnlockedAfter(0.17)).toBe(true);
  isPlaying = true;
  expect(await isUnlockedAfter(1)).toBe(true);
  isPlaying = false;
  expect(await isUnlockedAfter(0.3)).toBe(false);

  // In the morning it would go on with the film of the night.
  await controller.unlockAdultContent('1234');
  isPlaying = true;
  expect(await isUnlockedAfter(1)).toBe(true);
  sleep(9);
  expect(await isUnlockedAfter(0.02)).toBe(false);

  await controller.unlockAdultContent('1234');
  isPlaying = new Error('nobody can tell');
  expect(await isUnlockedAfter(6.1)).toBe(false);
});

test('a PIN that could not be stored or removed changes nothing', async () => {
  const controller = await start();
  await controller.setPinCode('1234');
  await controller.unlockAdultContent('1234');
  vi.spyOn(AsyncStorage, 'setItem').mockRejectedValue(new Error('disk full'));
  vi.spyOn(AsyncStorage, 'removeItem').mockRejectedValue(new Error('disk full'));
  expect(await controller.setPinCode('9999')).toBe(false);
  expect(await controller.setPinCode('')).toBe(false);
  expect(controller.published.get().isAdultUnlocked).toBe(true);
  expect(await controller.unlockAdultContent('9999')).toBe(false);
  expect(await controller.unlockAdultContent('1234')).toBe(true);
});

test('a PIN and locks that are not read yet protect and are not overwritten', async () => {
  await AsyncStorage.setMany({ [PIN_STORAGE_KEY]: 'stored', [LOCKED_CHANNELS_KEY]: '["p:live:1"]' });
  const controller = new ParentalController(async () => {});
  expect(controller.published.get().pin).not.toBeNull();
  expect(await controller.unlockAdultContent('1234')).toBe(false);
  expect(await controller.setPinCode('1234')).toBe(false);
  await controller.lockChannel('p:live:2');
  expect(await AsyncStorage.getMany([PIN_STORAGE_KEY, LOCKED_CHANNELS_KEY])).toEqual({
    [PIN_STORAGE_KEY]: 'stored',
    [LOCKED_CHANNELS_KEY]: '["p:live:1"]',
  });
});

test('the latest operation on the PIN decides', async () => {
  const controller = await start();
  await Promise.all([
    controller.setPinCode('1111'),
    controller.setPinCode(null),
    controller.setPinCode('1234'),
  ]);
  expect((await start()).published.get().pin).toBe(controller.published.get().pin);

  const unlocks = [controller.unlockAdultContent('1234'), controller.unlockAdultContent('1234')];
  expect(await Promise.all(unlocks)).toEqual([false, true]);
  const overtaken = controller.unlockAdultContent('1234');
  controller.lockAdultContent();
  expect(await overtaken).toBe(false);

  const change = controller.setPinCode('5555');
  controller.clearParentalRuntime();
  await AsyncStorage.removeItem(PIN_STORAGE_KEY);
  expect(await change).toBe(false);
  expect(controller.published.get().pin).toBeNull();
  expect(await AsyncStorage.getItem(PIN_STORAGE_KEY)).toBeNull();
});

test('a locked channel opens for good with the PIN', async () => {
  const controller = await start();
  await controller.lockChannel('p:live:1');
  await controller.lockChannel('p:live:2');
  expect(await controller.unlockChannel('p:live:1', '1234')).toBe(false);
  await controller.setPinCode('1234');
  expect(await controller.unlockChannel('p:live:1', '1234')).toBe(true);
  const restarted = await start();
  expect(['p:live:1', 'p:live:2'].map(restarted.isChannelLocked)).toEqual([false, true]);
});

test.each([
  ['["p:live:1", 2]', [], null],
  ['{', [], null],
  ['["not a key", "p:live:1"]', ['p:live:1'], '["not a key", "p:live:1"]'],
])('reads the stored locks %s', async (stored, locked, left) => {
  await AsyncStorage.setItem(LOCKED_CHANNELS_KEY, stored);
  expect((await start()).published.get().lockedChannels).toEqual(locked);
  expect(await AsyncStorage.getItem(LOCKED_CHANNELS_KEY)).toBe(left);
});

test('what waits for a PIN is protected once', async () => {
  const protect = vi.fn(async () => {});
  const controller = await start(protect);
  const target = { type: 'item', section: 'live', itemId: '1' } as const;
  controller.queueLibraryProtectionTarget(target);
  await controller.applyPendingLibraryProtectionTarget();
  await controller.applyPendingLibraryProtectionTarget();
  expect(protect.mock.calls).toEqual([[target]]);
});

test('PINs are four plain digits, and hashes of earlier versions still count', async () => {
  expect(['123', '12345', '1234\n', '١٢٣٤', '1234'].map(isFourDigitPin)).toEqual([
    false,
    false,
    false,
    false,
    true,
  ]);
  expect(sanitizePinInput(' 1a2 3-456')).toBe('1234');
  const older = await bcrypt.hash('1234', 4);
  expect([await verifyPinCode('1234', older), await verifyPinCode('1235', older)]).toEqual([true, false]);
  expect(await verifyPinCode('1234', 'sha256:v1::')).toBe(false);
});
