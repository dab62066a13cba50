export const PIN_CODE_LENGTH = 4;

const FOUR_DIGITS = /^[0-9]{4}$/;

export function isFourDigitPin(text: string): boolean {
  return FOUR_DIGITS.test(text);
}

/** What of typed text may stand in a PIN field. */
export function sanitizePinInput(text: string): string {
  return text.replace(/[^0-9]/g, '').slice(0, PIN_CODE_LENGTH);
}
