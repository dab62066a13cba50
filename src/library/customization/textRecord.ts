/**
 * A copy without a prototype. Profile and category names come from outside: "__proto__" would otherwise be
 * lost, and "constructor" would be found in an empty record.
 */
export function textRecord<T>(
  entries: Record<string, T> | Iterable<readonly [string, T]> = [],
): Record<string, T> {
  const record: Record<string, T> = Object.create(null);
  const pairs =
    Symbol.iterator in entries ? (entries as Iterable<readonly [string, T]>) : Object.entries(entries);
  for (const [name, value] of pairs) record[name] = value;
  return record;
}
