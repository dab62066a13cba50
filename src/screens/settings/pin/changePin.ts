/*
 * Turns a submitted entry into a stored, replaced or removed PIN and returns the text to show.
 * Input faults are found before anything is written, and both exported functions finish in
 * `store`.
 */
import type { TranslationKey } from '../../../core/i18n/resources';
import type { IPTVParentalValue } from '../../../state/contexts/contextValues';
import { verifyPinCode } from '../../../state/parental/pinHash';
import { isFourDigitPin } from '../../../state/parental/pinRules';
import type { PinEntry } from './pinEntry';

/** What became of it, as the text to show. */
export type PinOutcome = { done: TranslationKey } | { fault: TranslationKey };

type SetPinCode = IPTVParentalValue['setPinCode'];

/**
 * Only a false result becomes a fault here; a rejected promise passes on to the caller.
 */
async function store(setPinCode: SetPinCode, pin: string | null, done: TranslationKey): Promise<PinOutcome> {
  return (await setPinCode(pin)) ? { done } : { fault: 'unknownError' };
}

export async function createPin({ first, second }: PinEntry, setPinCode: SetPinCode): Promise<PinOutcome> {
  // Length comes before equality: 12 entered twice is reported as too short, 1234 with 1235 as a
  // mismatch.
  if (!isFourDigitPin(first)) return { fault: 'pin.error.exactDigits' };
  if (second !== first) return { fault: 'pin.error.mismatch' };
  return store(setPinCode, first, 'pin.success.configured');
}

/** Replaces the PIN, or removes it when there is no new one. */
export async function changePin(
  { first, second }: PinEntry,
  { pin, setPinCode }: Pick<IPTVParentalValue, 'pin' | 'setPinCode'>,
): Promise<PinOutcome> {
  // The current PIN is verified before the second field is looked at, so a wrong one can neither
  // replace nor remove anything.
  if (!(await verifyPinCode(first, pin))) return { fault: 'pin.error.incorrect' };
  if (!second) return store(setPinCode, null, 'pin.success.removed');
  if (!isFourDigitPin(second)) return { fault: 'pin.error.newExactDigits' };
  return store(setPinCode, second, 'pin.success.updated');
}
