/**
 * Servers write an empty list as "{}", "null" or "false" too. What else stands in place of a list is a message such as
 * "Too many requests": taken for an empty list, it would delete what is stored.
 */
export function toJsonList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  if (Object.keys(value ?? {}).length > 0) throw new Error('Xtream server sent a message in place of a list');
  return [];
}
