import { useCallback, useMemo } from 'react';
import type { PublishedCustomization } from '../../library/customization/LibraryCustomizationController';
import type { LibraryLoadCounts } from '../../providers/libraryLoadTypes';
import type { PublishedProfiles } from '../profiles/ProfilesController';
import { countsOfProfiles } from './countsOfProfiles';
import { getActiveProviderId, type LibraryAccess } from './LibraryAccess';

/** The first rises with every change of the library view, the second when categories and pages are to be read again. */
type Revisions = Pick<PublishedCustomization, 'libraryRevision' | 'catalogRevision'>;

type Facts = PublishedProfiles & Revisions & { isAdultUnlocked: boolean };

export interface IPTVLibraryAccessValue
  extends Revisions,
    Omit<LibraryAccess, 'isFavoriteHidden' | 'isMarkedAdult'> {
  activeProviderId: string | undefined;
  libraryCounts: ReadonlyMap<string, LibraryLoadCounts>;
}

/**
 * The access as screens see it. They ask again when a function is another one: it changes with the state on which
 * its answers hang and for which they have no revision to watch.
 */
export function useIptvLibraryAccess(access: LibraryAccess, facts: Facts): IPTVLibraryAccessValue {
  const { profiles, currentProfile, libraryScope, isAdultUnlocked, libraryRevision, catalogRevision } = facts;
  const libraryCounts = useMemo(() => countsOfProfiles(profiles), [profiles]);
  const activeProviderId = getActiveProviderId(libraryScope, currentProfile);

  // biome-ignore-start lint/correctness/useExhaustiveDependencies: see above.
  const getProviderLibraryCounts = useCallback(
    (providerId?: string) => access.getProviderLibraryCounts(providerId),
    [access, profiles],
  );
  const listCategories = useCallback<IPTVLibraryAccessValue['listCategories']>(
    (kind, providerId) => access.listCategories(kind, providerId),
    [access, isAdultUnlocked],
  );
  const resolveAdultContent = useCallback<IPTVLibraryAccessValue['resolveAdultContent']>(
    (item) => access.resolveAdultContent(item),
    [access, libraryRevision],
  );
  // biome-ignore-end lint/correctness/useExhaustiveDependencies: see above.

  return useMemo(
    () => ({
      ...access,
      getProviderLibraryCounts,
      listCategories,
      resolveAdultContent,
      libraryCounts,
      activeProviderId,
      libraryRevision,
      catalogRevision,
    }),
    [
      access,
      getProviderLibraryCounts,
      listCategories,
      resolveAdultContent,
      libraryCounts,
      activeProviderId,
      libraryRevision,
      catalogRevision,
    ],
  );
}
