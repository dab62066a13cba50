import type { ProviderSyncSource } from '../formats/ProviderSyncSource';

/** Ids, and the moments at which the person did something: no two changes bring the same. */
function entriesOf({ profiles, favorites, recentlyWatched }: ProviderSyncSource): string[] {
  return [
    ...profiles.map(({ id }) => id),
    ...favorites.map(({ libraryKey, addedAt }) => `${libraryKey} ${addedAt}`),
    ...recentlyWatched.map(({ libraryKey, lastWatchedAt }) => `${libraryKey} ${lastWatchedAt}`),
  ];
}

/** Names something that a source has and the one before it had not. */
export function findAddition(source: ProviderSyncSource, previous: ProviderSyncSource): string | undefined {
  const known = new Set(entriesOf(previous));
  return entriesOf(source).find((entry) => !known.has(entry));
}

export function hasAddition(source: ProviderSyncSource, addition: string | undefined): boolean {
  return addition !== undefined && entriesOf(source).includes(addition);
}
