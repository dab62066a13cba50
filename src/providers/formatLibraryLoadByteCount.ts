/**
 * Turns a byte count into a short text: 1536 gives "1.5 KB", while NaN and negative counts give "0
 * B".
 */
const UNITS = ['KB', 'MB', 'GB'];

export function formatLibraryLoadByteCount(bytes: number): string {
  let value = Number.isFinite(bytes) ? Math.max(0, Math.round(bytes)) : 0;
  if (value < 1024) return `${value} B`;
  let unit = -1;
  while (unit < 0 || (value >= 1024 && unit < UNITS.length - 1)) {
    value /= 1024;
    unit += 1;
  }
  return `${value.toFixed(value < 10 ? 1 : 0)} ${UNITS[unit]}`;
}
