/** The door to the stored catalogues for those who load them and for the guide. */

export {
  getChannelById,
  getMovieById,
  getProviderLibraryCounts,
  getProviderLibrarySourceGeneration,
  getSeriesById,
  listCategories,
  queryChannels,
  queryMovies,
  querySeries,
} from './catalogueReads';
export { findFilmsAmongChannels, findFilmsOfChannels } from './findFilmsAmongChannels';
export { beginProviderLibraryImport } from './importSession';
export { getProviderM3UIdentityIndexStatus } from './m3uIdentityIndex';
export { clearPendingM3UIdentityAliases, getPendingM3UIdentityAliases } from './pendingM3UIdentityAliases';
export { initializeProviderLibraryDatabase } from './providerLibraryDatabase';
export {
  clearExpiredProviderLibraries,
  clearProviderLibraryDatabase,
  deleteProviderLibrary,
  emptyProviderLibraries,
  emptyProviderLibrary,
  shrinkProviderLibraryDatabase,
} from './providerLibraryMaintenance';
export { repairSearchNames } from './repairSearchNames';
export { getProviderLibrarySectionCompletion } from './sectionCompletion';
