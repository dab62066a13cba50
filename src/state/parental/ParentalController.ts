import { logger } from '../../core/logging/logger';
import { createPublishedValue } from '../../core/publishedValue';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { LOCKED_CHANNELS_KEY, PIN_STORAGE_KEY } from '../../core/storage/storageKeys';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import type { LibraryCustomizationTarget } from '../../library/customization/customizationTypes';
import { isLibraryKey } from '../../library/keys/libraryKey';
import type { LibraryKey } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { hashPinCode, verifyPinCode } from './pinHash';
import { isFourDigitPin } from './pinRules';

export interface PublishedParental {
  /** The hash of the PIN; `null` only when there is none. */
  pin: string | null;
  isAdultUnlocked: boolean;
  lockedChannels: readonly LibraryKey[];
  /** Waits for a PIN to be set. */
  pendingLibraryProtectionTarget: LibraryCustomizationTarget | null;
}

/** Longer than an evening. Where the app never ends, children would find on the next day what was unlocked for this one. */
const SESSION_MS = 6 * 3_600_000;
/** Whoever has paused for longer, or has left the computer asleep for so long, watches no more. */
const BREAK_MS = 900_000;
/** After a night, a child may be the first at the remote. */
const LOOK_MS = 10_000;

/** Stands in for a PIN that is not read yet: it counts as set, and no digits match it. */
const UNREAD_PIN = 'unread';

const NOTHING_PROTECTED: PublishedParental = {
  pin: null,
  isAdultUnlocked: false,
  lockedChannels: [],
  pendingLibraryProtectionTarget: null,
};

function readLockedChannels(json: string): LibraryKey[] {
  const stored: unknown = JSON.parse(json);
  if (!Array.isArray(stored) || !stored.every((key) => typeof key === 'string')) {
    throw new Error('locked channels payload is not a string array');
  }
  return stored.filter(isLibraryKey);
}

/** Holds the PIN, the locked channels and, for an evening, whether adult content is unlocked. */
export class ParentalController {
  readonly published = createPublishedValue<PublishedParental>({ ...NOTHING_PROTECTED, pin: UNREAD_PIN });

  readonly #protectLibraryTarget: (target: LibraryCustomizationTarget) => Promise<void>;
  readonly #runPinChange = createAsyncMutationQueue();
  /** The latest operation on the PIN wins: a check that was overtaken unlocks nothing. */
  #operation = 0;
  #resets = 0;
  #lockedKeys: ReadonlySet<LibraryKey> = new Set();
  readonly #isAdultContentPlaying: () => Promise<boolean>;
  #endSession: Off = () => {};

  constructor(
    protectLibraryTarget: (target: LibraryCustomizationTarget) => Promise<void>,
    isAdultContentPlaying: () => Promise<boolean> = async () => false,
  ) {
    this.#protectLibraryTarget = protectLibraryTarget;
    this.#isAdultContentPlaying = isAdultContentPlaying;
  }

  /** Until then nothing is written, and everything that needs the PIN stays shut. */
  readonly loadParentalFromStorage = async ({
    storedPin,
    lockedJson,
  }: {
    storedPin: string | null;
    lockedJson: string | null;
  }): Promise<void> => {
    this.#publish({ pin: storedPin || null });
    if (!lockedJson) return;
    try {
      this.#publishLocks(readLockedChannels(lockedJson));
    } catch (error) {
      logger.error('Locked channels data corrupted, cleaning up...', error);
      await AsyncStorage.removeItem(LOCKED_CHANNELS_KEY).catch((failure) =>
        logger.error('Failed to remove corrupted locked channels', failure),
      );
    }
  };

  /** Without a PIN nothing stays protected. Tells whether the change is stored; if not, it does not hold. */
  readonly setPinCode = async (pin: string | null): Promise<boolean> => {
    this.#operation += 1;
    if (pin && !isFourDigitPin(pin)) {
      logger.warn('[PIN] Ignoring invalid PIN format');
      return false;
    }
    const resets = this.#resets;
    return this.#runPinChange(() => this.#changePin(pin, () => resets === this.#resets));
  };

  readonly unlockAdultContent = async (pin: string): Promise<boolean> => {
    if (!(await this.#verify(pin))) return false;
    this.#publish({ isAdultUnlocked: true });
    this.#beginSession();
    return true;
  };

  readonly lockAdultContent = (): void => {
    this.#operation += 1;
    this.#publish({ isAdultUnlocked: false });
  };

  readonly isChannelLocked = (libraryKey: LibraryKey): boolean => this.#lockedKeys.has(libraryKey);

  readonly lockChannel = async (libraryKey: LibraryKey): Promise<void> => {
    if (this.isChannelLocked(libraryKey)) return;
    await this.#changeLocks((locked) => [...locked, libraryKey], 'Error locking channel');
  };

  /** For good, not only for this session. */
  readonly unlockChannel = async (libraryKey: LibraryKey, pin: string): Promise<boolean> => {
    if (!(await this.#verify(pin))) return false;
    if (this.isChannelLocked(libraryKey)) {
      const remove = (locked: readonly LibraryKey[]) => locked.filter((key) => key !== libraryKey);
      await this.#changeLocks(remove, 'Error unlocking channel');
    }
    return true;
  };

  readonly queueLibraryProtectionTarget = (target: LibraryCustomizationTarget): void =>
    this.#publish({ pendingLibraryProtectionTarget: target });

  readonly applyPendingLibraryProtectionTarget = async (): Promise<void> => {
    const target = this.published.get().pendingLibraryProtectionTarget;
    if (!target) return;
    await this.#protectLibraryTarget(target);
    // Another one may wait by now.
    if (this.published.get().pendingLibraryProtectionTarget === target)
      this.clearPendingLibraryProtectionTarget();
  };

  readonly clearPendingLibraryProtectionTarget = (): void =>
    this.#publish({ pendingLibraryProtectionTarget: null });

  /** For a reset of all data, which removes the stored values itself. */
  readonly clearParentalRuntime = (): void => {
    this.#operation += 1;
    this.#resets += 1;
    this.#endSession();
    this.#lockedKeys = new Set();
    this.published.set(NOTHING_PROTECTED);
  };

  /**
   * Ends after an evening, but not in the middle of what plays, and with any longer sleep. The clock on the wall tells, as
   * others stand still while the computer sleeps.
   */
  #beginSession(): void {
    this.#endSession();
    const startedAt = { wall: clock.now(), steady: clock.monotonicNow() };
    let lookedAt = startedAt.wall;
    let playedAt = 0;
    let isOver = false;
    const end = () => this.#publish({ isAdultUnlocked: false });
    const look = async () => {
      const now = clock.now();
      // In the morning it would go on with the film of the night. A clock that is put right by so much looks the same.
      if (now - lookedAt >= BREAK_MS) return end();
      lookedAt = now;
      // Where nobody can tell, the evening must end all the same.
      if (await this.#isAdultContentPlaying().catch(() => false)) playedAt = now;
      // The wall clock may have been put back.
      const passedMs = Math.max(now - startedAt.wall, clock.monotonicNow() - startedAt.steady);
      if (!isOver && passedMs >= SESSION_MS && Math.abs(now - playedAt) >= BREAK_MS) end();
    };
    // Also while the window is hidden: coming back to it would else look like a sleep, and end a film that plays on.
    const stop = clock.setRepeating(() => void look(), LOOK_MS);
    this.#endSession = () => {
      isOver = true;
      stop();
    };
  }

  #assertIsRead(): void {
    if (this.published.get().pin === UNREAD_PIN) throw new Error('The stored values are not read yet');
  }

  async #verify(pin: string): Promise<boolean> {
    this.#operation += 1;
    const operation = this.#operation;
    const isRight = await verifyPinCode(pin, this.published.get().pin);
    return isRight && operation === this.#operation;
  }

  async #changePin(pin: string | null, isWanted: () => boolean): Promise<boolean> {
    try {
      this.#assertIsRead();
      const hash = pin ? await hashPinCode(pin) : null;
      if (!isWanted()) return false;
      await (hash ? AsyncStorage.setItem(PIN_STORAGE_KEY, hash) : AsyncStorage.removeItem(PIN_STORAGE_KEY));
      if (!isWanted()) return false;
      // A check against the old PIN may have begun meanwhile.
      this.#operation += 1;
      this.#publish(hash ? { pin: hash } : { pin: null, isAdultUnlocked: false });
      return true;
    } catch (error) {
      logger.error('Error configuring PIN code', error);
      return false;
    }
  }

  async #changeLocks(
    change: (locked: readonly LibraryKey[]) => LibraryKey[],
    message: string,
  ): Promise<void> {
    try {
      this.#assertIsRead();
      const locked = change(this.published.get().lockedChannels);
      this.#publishLocks(locked);
      await AsyncStorage.setItem(LOCKED_CHANNELS_KEY, JSON.stringify(locked));
    } catch (error) {
      logger.error(message, error);
    }
  }

  #publishLocks(lockedChannels: LibraryKey[]): void {
    this.#lockedKeys = new Set(lockedChannels);
    this.#publish({ lockedChannels });
  }

  #publish(change: Partial<PublishedParental>): void {
    if (change.isAdultUnlocked === false) this.#endSession();
    this.published.set({ ...this.published.get(), ...change });
  }
}
