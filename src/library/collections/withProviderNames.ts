import type { CollectionItem } from '../collectionTypes';

/** The entries with the names that their providers have now. Those of other providers stay as they were stored. */
export function withProviderNames<T extends CollectionItem>(
  items: readonly T[],
  names: ReadonlyMap<string, string>,
): T[] {
  return items.map((item) => {
    const providerName = names.get(item.providerId) ?? item.providerName;
    return providerName === item.providerName ? item : { ...item, providerName };
  });
}
