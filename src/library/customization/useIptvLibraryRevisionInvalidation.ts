import { useEffect, useMemo } from 'react';
import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import type { LibraryKey, LibraryScope } from '../libraryTypes';

/** Changes when a profile comes, goes or gets another source, not when it is renamed. */
function sourcesOf(profiles: readonly ProviderProfile[]): string {
  const sources = profiles.map(
    (profile) => [profile.id, getProviderProfileSourceSignature(profile)] as const,
  );
  return JSON.stringify(sources.sort(([a], [b]) => a.localeCompare(b)));
}

/** Tells the library's readers of changes that lie outside the customisation. */
export function useIptvLibraryRevisionInvalidation({
  profiles,
  libraryScope,
  shouldHideAdultLibraryItems,
  lockedChannels,
  invalidateLibrary,
}: {
  profiles: readonly ProviderProfile[];
  libraryScope: LibraryScope;
  shouldHideAdultLibraryItems: boolean;
  lockedChannels: readonly LibraryKey[];
  invalidateLibrary: () => unknown;
}): void {
  const sources = useMemo(() => sourcesOf(profiles), [profiles]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these values are what the call announces.
  useEffect(() => {
    invalidateLibrary();
  }, [sources, libraryScope, shouldHideAdultLibraryItems, lockedChannels, invalidateLibrary]);
}
