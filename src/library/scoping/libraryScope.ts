import type { LibraryScope } from '../libraryTypes';

/** Shared, so that falling back to it changes nothing for views that compare scopes by identity. */
export const ALL_PROVIDERS_SCOPE: LibraryScope = { type: 'all' };

export function profilesInScope<T extends { id: string }>(profiles: readonly T[], scope: LibraryScope): T[] {
  if (scope.type === 'all') return [...profiles];
  const profile = profiles.find(({ id }) => id === scope.profileId);
  return profile ? [profile] : [];
}
