/** Trimmed text that is not empty, or a finite number as text. */
export function textValue(value: unknown): string | undefined {
  if (typeof value === 'string') return value.trim() || undefined;
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : undefined;
}

export function pickFirstString(...values: unknown[]): string | undefined {
  for (const value of values) {
    const text = textValue(value);
    if (text !== undefined) return text;
  }
  return undefined;
}

/** A text gives its first run of digits: "Season 3" gives 3. */
export function pickFirstInteger(...values: unknown[]): number | undefined {
  for (const value of values) {
    if (typeof value === 'number' && Number.isFinite(value)) return Math.trunc(value);
    const digits = typeof value === 'string' ? /-?\d+/.exec(value)?.[0] : undefined;
    if (digits !== undefined) return Number.parseInt(digits, 10);
  }
  return undefined;
}
