import {
  getProviderLibraryCounts,
  getProviderLibrarySectionCompletion,
} from '../../library/catalogue/providerLibrary';
import { hasLibraryItems, withCounts } from '../../providers/CatalogueImport';
import type { LibraryLoadResult } from '../../providers/libraryLoadTypes';

/** The stored library when something is missing for which nobody waits: its channels are there, at least in part. */
export async function readUnfinishedLibrary(profileId: string): Promise<LibraryLoadResult | null> {
  const { live, movie, series } = await getProviderLibrarySectionCompletion(profileId);
  const counts = await getProviderLibraryCounts(profileId);
  const isUsable = hasLibraryItems(counts) && (live || counts.channels > 0);
  return isUsable && !(live && movie && series) ? { ...withCounts(counts), loadedFromCache: true } : null;
}
