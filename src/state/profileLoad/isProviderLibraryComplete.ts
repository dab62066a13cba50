import { logger } from '../../core/logging/logger';
import { getProviderLibrarySectionCompletion } from '../../library/catalogue/providerLibrary';

export async function isProviderLibraryComplete(profileId: string): Promise<boolean> {
  try {
    const { live, movie, series } = await getProviderLibrarySectionCompletion(profileId);
    return live && movie && series;
  } catch (error) {
    logger.warn('[multiProvider] failed to read provider library completion', error);
    return false;
  }
}
