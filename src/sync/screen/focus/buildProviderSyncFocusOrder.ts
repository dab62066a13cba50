/** Everything on the screen that the remote can reach, from top to bottom. */
export const PROVIDER_SYNC_FOCUS_KEYS = [
  'back',
  'connect',
  'sync',
  'check',
  'create',
  'restore',
  'migrate',
  'pair-this-device',
  'pair-another-device',
  'pair-input',
  'pair-digit-1',
  'pair-digit-2',
  'pair-digit-3',
  'pair-digit-4',
  'pair-digit-5',
  'pair-digit-6',
  'pair-digit-7',
  'pair-digit-8',
  'pair-digit-9',
  'pair-backspace',
  'pair-digit-0',
  'pair-approve',
  'pair-cancel',
  'automatic-sync',
  'use-remote',
  'replace-remote',
  'advanced',
  'rotate',
  'reset',
  'resume',
  'delete',
] as const;

/**
 * Taken from the list above, so a new control is added there, at its place on the screen; the type
 * follows.
 */
export type ProviderSyncFocusKey = (typeof PROVIDER_SYNC_FOCUS_KEYS)[number];

/**
 * What the screen offers at the moment. The order of the result comes from the key list and not
 * from these flags.
 */
export interface ProviderSyncFocusFlags {
  busy: boolean;
  /**
   * May be left out, which counts as hidden.
   */
  connectVisible?: boolean;
  syncVisible: boolean;
  checkVisible: boolean;
  createBackupVisible: boolean;
  restoreVisible: boolean;
  migrationAvailable: boolean;
  pairingAvailable: boolean;
  pairThisDeviceVisible: boolean;
  pairAnotherDeviceVisible: boolean;
  pairingSessionActive: boolean;
  pairingInputVisible: boolean;
  /**
   * Decides on pair-approve alone; the other keys of the entry do not wait for a full code.
   */
  pairingInputComplete: boolean;
  automaticSyncVisible: boolean;
  conflictVisible: boolean;
  advancedVisible: boolean;
  advancedOpen: boolean;
  rotateVisible: boolean;
  resetEligible: boolean;
  resumeVisible: boolean;
  deleteVisible: boolean;
}

/** What can take focus and be pressed now. */
export function buildProviderSyncFocusOrder(flags: ProviderSyncFocusFlags): ProviderSyncFocusKey[] {
  // While something runs, back, advanced and an open code entry remain; every other control drops
  // out.
  const isIdle = !flags.busy;
  const canPair = isIdle && flags.pairingAvailable;
  // Does not ask for idleness, so the field and keypad keep the focus while busy. Approving and
  // cancelling do ask for it.
  const isEntryOpen = flags.pairingAvailable && flags.pairingInputVisible;
  // The advanced control itself needs only advancedVisible, but what is inside also needs it to be
  // open and nothing to be running.
  const isAdvancedOpen = isIdle && flags.advancedVisible && flags.advancedOpen;
  // Both answers to a conflict come and go together.
  const hasConflict = isIdle && flags.conflictVisible;
  // A key that is left out here follows isEntryOpen in the filter below. A false entry stays false
  // there, because ?? replaces only null and undefined. A new control without an entry would
  // therefore appear with the keypad.
  const others: Partial<Record<ProviderSyncFocusKey, boolean>> = {
    back: true,
    connect: isIdle && flags.connectVisible === true,
    sync: isIdle && flags.syncVisible,
    check: isIdle && flags.checkVisible,
    create: isIdle && flags.createBackupVisible,
    restore: isIdle && flags.restoreVisible,
    migrate: isIdle && flags.migrationAvailable,
    'pair-this-device': canPair && flags.pairThisDeviceVisible && !flags.pairingSessionActive,
    'pair-another-device': canPair && flags.pairAnotherDeviceVisible,
    'pair-approve': isIdle && isEntryOpen && flags.pairingInputComplete,
    'pair-cancel': canPair && (flags.pairingSessionActive || flags.pairingInputVisible),
    'automatic-sync': isIdle && flags.automaticSyncVisible,
    'use-remote': hasConflict,
    'replace-remote': hasConflict,
    advanced: flags.advancedVisible,
    rotate: isAdvancedOpen && flags.rotateVisible,
    reset: isAdvancedOpen && flags.resetEligible,
    resume: isAdvancedOpen && flags.resumeVisible,
    delete: isAdvancedOpen && flags.deleteVisible,
  };
  // What is left are the field and the keys that a code is typed with.
  return PROVIDER_SYNC_FOCUS_KEYS.filter((key) => others[key] ?? isEntryOpen);
}
