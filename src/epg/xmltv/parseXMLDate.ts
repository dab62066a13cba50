/** The number that `count` digits write, or NaN. */
function digits(text: string, at: number, count: number): number {
  let value = 0;
  for (let index = at; index < at + count; index++) {
    const digit = text.charCodeAt(index) - 0x30;
    if (!(digit >= 0 && digit <= 9)) return Number.NaN;
    value = value * 10 + digit;
  }
  return value;
}

function offsetMs(text: string): number {
  const sign = text[15];
  if (text.length < 19 || (sign !== '+' && sign !== '-')) return 0;
  const minutes = digits(text, 16, 2) * 60 + digits(text, 18, Math.min(2, text.length - 18));
  return (sign === '+' ? minutes : -minutes) * 60_000;
}

/**
 * Reads a time such as "20260131203000 +0100" as milliseconds since the epoch. One character may stand between
 * the seconds and the offset; without an offset the time is UTC. Days past the end of a month roll over.
 */
export function parseXMLDate(text: string | undefined): number | undefined {
  if (text === undefined || text.length < 14) return undefined;
  const month = digits(text, 4, 2);
  const day = digits(text, 6, 2);
  const hour = digits(text, 8, 2);
  const minute = digits(text, 10, 2);
  const second = digits(text, 12, 2);
  const isTime =
    month >= 1 && month <= 12 && day >= 1 && day <= 31 && hour < 24 && minute < 60 && second < 60;
  if (!isTime) return undefined;
  const time = Date.UTC(digits(text, 0, 4), month - 1, day, hour, minute, second) - offsetMs(text);
  return Number.isNaN(time) ? undefined : time;
}
