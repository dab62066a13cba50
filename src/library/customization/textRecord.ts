/**
 * A copy without a prototype. Profile and category names come from outside: "__proto__" would otherwise be
 * lost, and "constructor" would be found in an empty record.
 */
export function textRecord<T>(entries: Record<string, T> = {}): Record<string, T> {
  return Object.assign(Object.create(null), entries);
}
