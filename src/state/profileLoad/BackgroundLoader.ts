import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { delay } from '../../core/timing/delay';
import { getProviderLibrarySectionCompletion } from '../../library/catalogue/providerLibrary';
import { requiresLocalProviderCredentials } from '../../providers/profileCredentials';
import { hasSectionErrors } from './CatalogueLoads';
import { createShouldApply } from './createShouldApply';
import { GuideOutcome } from './GuideOutcome';
import type { LoaderServices } from './ProfileLoader';
import { isValidProviderUrl, providerUrlOf } from './providerUrl';
import { readShareLink } from './ShareLinks';

const FOREGROUND_WAIT_MS = 1_000;

export async function isProviderLibraryComplete(profileId: string): Promise<boolean> {
  try {
    const { live, movie, series } = await getProviderLibrarySectionCompletion(profileId);
    return live && movie && series;
  } catch (error) {
    logger.warn('[multiProvider] failed to read provider library completion', error);
    return false;
  }
}

/** Fills the libraries of profiles that nobody is looking at. People see nothing of it but the new items. */
export class BackgroundLoader {
  readonly #services: LoaderServices;

  constructor(services: LoaderServices) {
    this.#services = services;
  }

  /** Never fails. */
  readonly loadProfileInBackground = async (profile: ProviderProfile, refresh = false): Promise<void> => {
    const { loads } = this.#services;
    if (requiresLocalProviderCredentials(profile)) return;
    // Of two imports the library refuses the older one, and people would be told that their load has failed.
    if (loads.foregroundProfileId === profile.id) return;
    const stop = loads.beginBackground(profile.id);
    if (!stop) return;
    try {
      if (refresh || !(await isProviderLibraryComplete(profile.id))) {
        await this.#load(profile, refresh, stop.signal);
      }
    } catch (error) {
      if (!stop.signal.aborted) logger.warn('[multiProvider] background provider load failed', error);
    } finally {
      loads.endBackground(profile.id, stop);
    }
  };

  async #load(profile: ProviderProfile, refresh: boolean, signal: AbortSignal): Promise<void> {
    const { loads, profiles, catalogues, pendingInvalidations } = this.#services;
    const { id } = profile;
    const shouldApply = createShouldApply(profiles, profile, signal);
    if (!isValidProviderUrl(providerUrlOf(profile))) return;

    const sourceGeneration = await this.#services.nextProviderSourceGeneration(id);
    if (!shouldApply()) return;
    let source = profile;
    if (profile.type === 'linkvane') {
      const account = await readShareLink(profile, catalogues.loaders, { signal, logFailure: false });
      if (!shouldApply()) return;
      profiles.updateProfileInfo(id, account.providerInfo);
      if (account.isExpired) return profiles.removeProfileIf(id, shouldApply);
      source = account.playlist;
    }
    const summary = await catalogues.load(source, {
      forceUpdate: refresh,
      sourceGeneration,
      signal,
      shouldApply,
    });
    if (!summary || !shouldApply()) return;
    this.#services.invalidateLibrary();

    // Guides load one at a time, the latest wins: this one must not end the one that people wait for.
    while (loads.foregroundProfileId !== undefined) await delay(FOREGROUND_WAIT_MS, signal);
    const guide = new GuideOutcome(this.#services, id, shouldApply);
    await this.#services.loadEPG(refresh, {
      signal,
      preferCache: true,
      profileOverride: source,
      countsOverride: summary.counts,
      shouldApply,
      onResult: guide.onResult,
      applyToActiveProfile: false,
    });
    if (!hasSectionErrors(summary) && guide.isComplete)
      await pendingInvalidations.completePendingProviderInvalidation(id, shouldApply);
  }
}
