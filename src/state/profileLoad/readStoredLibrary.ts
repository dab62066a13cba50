import {
  getProviderLibraryCounts,
  getProviderLibrarySectionCompletion,
} from '../../library/catalogue/providerLibrary';
import { hasLibraryItems, withCounts } from '../../providers/CatalogueImport';
import type { LibraryLoadResult } from '../../providers/libraryLoadTypes';

export interface StoredLibrary {
  library: LibraryLoadResult;
  /** False when something is missing for which nobody waits: its channels are there, at least in part. */
  isComplete: boolean;
}

/** What is there for people to use before anything loads; null without it. */
export async function readStoredLibrary(profileId: string): Promise<StoredLibrary | null> {
  const { live, movie, series } = await getProviderLibrarySectionCompletion(profileId);
  const counts = await getProviderLibraryCounts(profileId);
  if (!hasLibraryItems(counts) || !(live || counts.channels > 0)) return null;
  return { library: { ...withCounts(counts), loadedFromCache: true }, isComplete: live && movie && series };
}
