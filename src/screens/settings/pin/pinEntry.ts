import { PIN_CODE_LENGTH, sanitizePinInput } from '../../../state/parental/pinRules';

export type PinFieldName = 'first' | 'second';

type PinCodes = Record<PinFieldName, string>;

/** The digits entered so far, and the field that the remote's delete key empties first. */
export interface PinEntry extends PinCodes {
  active: PinFieldName;
  /** What was wrong. Its dots tell nobody which digit to mend, so the next one begins anew. */
  refused?: PinCodes;
}

export const EMPTY_ENTRY: PinEntry = { first: '', second: '', active: 'first' };

const isFull = (code: string) => code.length >= PIN_CODE_LENGTH;

const isRefused = ({ refused, first, second }: PinEntry) =>
  refused?.first === first && refused.second === second;

/** After a fault. What is only too short can be completed. */
export const refusePin = (entry: PinEntry, isIncorrect: boolean): PinEntry => {
  const { first, second } = entry;
  return { ...entry, refused: isIncorrect || isFull(second) ? { first, second } : undefined };
};

/** What has been put into a text, wherever a finger had set the caret. */
function addedTo(before: string, text: string): string {
  let start = 0;
  while (start < before.length && text[start] === before[start]) start += 1;
  return text.slice(start, start + text.length - before.length);
}

/** The text that a field has now. */
export function typePin(entry: PinEntry, field: PinFieldName, text: string): PinEntry {
  const before = entry[field];
  const isAnew = entry.refused?.[field] === before && text.length > before.length;
  return { ...entry, [field]: sanitizePinInput(isAnew ? addedTo(before, text) : text) };
}

/**
 * A digit of the remote's keypad goes to the field that still has room. `isComplete` says that nothing is left to
 * enter.
 */
export function pressPinDigit(
  entry: PinEntry,
  digit: string,
  hasSecond: boolean,
): { entry: PinEntry; isComplete: boolean } {
  if (isRefused(entry)) return pressPinDigit(EMPTY_ENTRY, digit, hasSecond);
  const withRoom = (['first', 'second'] as const).find((field) => !isFull(entry[field]));
  const field = hasSecond ? (withRoom ?? entry.active) : 'first';
  const typed = { ...typePin(entry, field, entry[field] + digit), active: field };
  if (!isFull(typed[field])) return { entry: typed, isComplete: false };
  return hasSecond && field === 'first'
    ? { entry: { ...typed, active: 'second' }, isComplete: false }
    : { entry: typed, isComplete: true };
}

/** A full field has given way to the next one: there the delete key takes its last digit back. */
export function deletePinDigit(entry: PinEntry): PinEntry {
  const active = entry[entry.active] ? entry.active : 'first';
  return { ...entry, active, [active]: entry[active].slice(0, -1) };
}
