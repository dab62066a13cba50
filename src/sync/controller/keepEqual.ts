type Members = Record<string, unknown>;

/** The former value where the next one holds the same: whoever follows it has nothing to do then. For plain data. */
export function keepEqual<T>(former: unknown, next: T): T {
  return isEqual(former, next) ? (former as T) : next;
}

function isEqual(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  if (Array.isArray(one) || Array.isArray(other)) {
    return (
      Array.isArray(one) &&
      Array.isArray(other) &&
      one.length === other.length &&
      one.every((member, index) => isEqual(member, other[index]))
    );
  }
  const names = Object.keys(one);
  return (
    names.length === Object.keys(other).length &&
    names.every(
      (name) => Object.hasOwn(other, name) && isEqual((one as Members)[name], (other as Members)[name]),
    )
  );
}

/** The same for each entry of a list, and then for the list. */
export function keepEqualEntries<T extends { libraryKey: string }>(former: T[], next: T[]): T[] {
  const known = new Map(former.map((entry) => [entry.libraryKey, entry]));
  return keepEqual(
    former,
    next.map((entry) => keepEqual(known.get(entry.libraryKey), entry)),
  );
}
