/** The trimmed text, or nothing when there is none. */
export function normalizeKey(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined;
}
