import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranslationKey } from '../../../core/i18n/resources';
import { useIPTVLibraryAdultContent, useIPTVParental } from '../../../state';
import { rememberTvRestoreFocusTarget } from '../../../tv/focus/rememberTvFocus';
import { getTvFocusMemory } from '../../../tv/focus/TvFocusMemory';
import { showAlert, useHardwareBack, useNavigation, useRemovalHold, useRoute } from '../../../ui/ui';
import { changePin, createPin } from './changePin';
import { EMPTY_ENTRY, type PinFieldName, refusePin, typePin } from './pinEntry';
import { type PinMode, pinModeOf } from './pinMode';

export interface PinSetupParams {
  /** Opened to unlock adult content: the screen closes as soon as that is done. */
  intent?: 'unlockAdult';
  /** What gets the focus on the screen below after an unlock. */
  returnFocusKey?: string;
}

/** What the screen shows and does, whatever it looks like. */
export function usePinSetup() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { intent, returnFocusKey } = (useRoute().params ?? {}) as PinSetupParams;
  const parental = useIPTVParental();
  const { hasAdultContent } = useIPTVLibraryAdultContent();
  const { pin, isAdultUnlocked, unlockAdultContent, lockAdultContent } = parental;

  const [entry, setEntry] = useState(EMPTY_ENTRY);
  const { mode: nextMode, manage } = usePinMode(pin, isAdultUnlocked);
  // A PIN is stored before its action has ended, and another form would flash up meanwhile.
  const [busyMode, setBusyMode] = useState<PinMode | null>(null);
  const mode = busyMode ?? nextMode;
  const isBusy = busyMode !== null;
  const isForUnlock = intent === 'unlockAdult';
  const isLeavingRefused = !isForUnlock && !pin && hasAdultContent;

  // An unlock for the screen below counts only if this screen sees it through.
  const isUnlocking = useRef(false);
  useEffect(
    () => () => {
      if (isUnlocking.current) lockAdultContent();
    },
    [lockAdultContent],
  );

  const leave = () => (navigation.canGoBack() ? navigation.goBack() : navigation.navigate('Home'));
  const fail = (fault: TranslationKey) => {
    setEntry((now) => refusePin(now, fault === 'pin.error.incorrect'));
    showAlert(t('error'), t(fault));
  };
  const succeed = (text: TranslationKey, afterwards?: () => void) => {
    setEntry(EMPTY_ENTRY);
    showAlert(t('success'), t(text), [{ text: 'OK', onPress: afterwards }]);
  };
  function finishUnlock(): void {
    isUnlocking.current = false;
    rememberTvRestoreFocusTarget(getTvFocusMemory(), returnFocusKey);
    leave();
  }

  const actions: Record<PinMode, () => Promise<void>> = {
    async setup() {
      const outcome = await createPin(entry, parental.setPinCode);
      if (isForUnlock && !isUnlocking.current) return;
      if ('fault' in outcome) return fail(outcome.fault);
      if (isForUnlock) {
        if (await unlockAdultContent(entry.first)) finishUnlock();
        return;
      }
      await parental.applyPendingLibraryProtectionTarget().catch(() => fail('unknownError'));
      manage();
      succeed(outcome.done, isLeavingRefused ? leave : undefined);
    },
    async unlock() {
      const isUnlocked = await unlockAdultContent(entry.first);
      if (isForUnlock && !isUnlocking.current) return;
      if (!isUnlocked) {
        isUnlocking.current = false;
        return fail('pin.error.incorrect');
      }
      if (isForUnlock) finishUnlock();
      else succeed('pin.success.adultUnlockedSession');
    },
    async manage() {
      const outcome = await changePin(entry, parental);
      if ('fault' in outcome) fail(outcome.fault);
      else succeed(outcome.done);
    },
  };
  async function submit(): Promise<void> {
    if (isBusy) return;
    setBusyMode(mode);
    isUnlocking.current = isForUnlock;
    await actions[mode]().finally(() => setBusyMode(null));
  }

  function back(): boolean {
    if (isLeavingRefused) return true;
    if (isForUnlock) {
      isUnlocking.current = false;
      lockAdultContent();
    }
    leave();
    return true;
  }
  useHardwareBack(back);
  useRemovalHold(isLeavingRefused, () => {});

  return {
    mode,
    entry,
    setEntry,
    type: (field: PinFieldName, text: string) => setEntry((before) => typePin(before, field, text)),
    isBusy,
    submit,
    back,
    isLeavingRefused,
    /** Missing when there is nothing to lock. */
    lock:
      mode === 'manage' && isAdultUnlocked
        ? () => {
            lockAdultContent();
            succeed('pin.success.adultLocked');
          }
        : undefined,
    /** Missing where the PIN is not to be managed. */
    manage: mode === 'unlock' && !isForUnlock ? manage : undefined,
  };
}

export type PinSetup = ReturnType<typeof usePinSetup>;

/** Follows what is stored; managing the PIN can be chosen until that changes. */
function usePinMode(pin: string | null, isAdultUnlocked: boolean) {
  const [seen, setSeen] = useState({ pin, isAdultUnlocked, isManaging: false });
  const isSame = seen.pin === pin && seen.isAdultUnlocked === isAdultUnlocked;
  if (!isSame) setSeen({ pin, isAdultUnlocked, isManaging: false });
  return {
    mode: isSame && seen.isManaging ? ('manage' as const) : pinModeOf(pin, isAdultUnlocked),
    manage: () => setSeen((now) => ({ ...now, isManaging: true })),
  };
}
