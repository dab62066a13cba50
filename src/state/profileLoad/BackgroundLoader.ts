/*
 * Brings the catalogue and the guide of a profile into the library while people do something else,
 * and turns a failure into a planned later try. A load has to get a stop controller from the
 * shared running loads, and its signal goes along through every later step. A refresh or an
 * incomplete library takes the long way: catalogue, settling of the result, then guide. A complete
 * library goes straight to the guide. On the long way shouldApply is asked again after the slow
 * steps, so that a load that has lost its right to write ends quietly.
 */
import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX } from '../../core/storage/storageKeys';
import { delay } from '../../core/timing/delay';
import type { LoadEpgOptions } from '../../epg/controller/EpgController';
import { parseEpgRefreshStatus } from '../../epg/refreshStatus/epgRefreshStatus';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { hasProviderEpgAfter } from '../../library/guide/hasProviderEpgAfter';
import { clock } from '../../native/clock';
import { loadFailureOf } from '../../providers/loadFailure';
import { requiresLocalProviderCredentials } from '../../providers/profileCredentials';
import { hasSectionErrors } from './CatalogueLoads';
import { createShouldApply } from './createShouldApply';
import { GuideOutcome } from './GuideOutcome';
import { isProviderLibraryComplete } from './isProviderLibraryComplete';
import type { LoaderServices } from './ProfileLoader';
import { isValidProviderUrl, providerUrlOf } from './providerUrl';
import { readShareLink } from './ShareLinks';
import { settleLoad } from './settleLoad';

const FOREGROUND_WAIT_MS = 1_000;

/** False for a guide that has run out, and for one whose first load was cut short. */
export async function hasProviderGuide(profileId: string): Promise<boolean> {
  try {
    const stored = await AsyncStorage.getItem(EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX + profileId);
    // It comes again with the whole provider, not with each list that was missing.
    if (parseEpgRefreshStatus(stored)?.outcome === 'no-room') return true;
    return await hasProviderEpgAfter(await getEpgDatabase(), profileId, clock.now());
  } catch (error) {
    // A failed look counts as a guide that is there, so that trouble with the storage does not set
    // off a download.
    logger.warn('[multiProvider] failed to look for the provider guide', error);
    return true;
  }
}

/** Loads without a word. People see nothing of it but what is new. */
export class BackgroundLoader {
  readonly #services: LoaderServices;

  constructor(services: LoaderServices) {
    this.#services = services;
  }

  /** Never fails. */
  readonly loadProfileInBackground = async (profile: ProviderProfile, refresh = false): Promise<void> => {
    const { loads, nextTries, pendingInvalidations } = this.#services;
    // A change of source that is still pending turns a plain load into a refresh, so a library
    // that looks complete is loaded all the same.
    const isRefresh = refresh || pendingInvalidations.has(profile.id);
    if (requiresLocalProviderCredentials(profile)) return;
    // Of two imports the library refuses the older one, and people would be told that their load has failed.
    if (loads.foregroundProfileId === profile.id) return;
    // Without a controller the load may not start. With one, everything from here on has to pass
    // through the finally block below, which hands it back.
    const stop = loads.beginBackground(profile.id);
    if (!stop) return;
    try {
      if (isRefresh || !(await isProviderLibraryComplete(profile.id))) {
        await this.#load(profile, isRefresh, stop.signal);
      } else {
        // The section that was missing has come with another load.
        if (!nextTries.isRefreshPlanned(profile.id)) nextTries.follow(profile.id, { isRefresh });
        const shouldApply = createShouldApply(this.#services.profiles, profile, stop.signal);
        await this.#loadGuide(profile, { signal: stop.signal, shouldApply });
      }
    } catch (error) {
      // A load that was stopped says nothing about the provider, so no further try is planned for
      // it. The finally block still runs.
      if (stop.signal.aborted) return;
      logger.warn('[multiProvider] background provider load failed', error);
      // The try keeps isRefresh, so a failed refresh is not followed up as a mere search for what
      // is lacking.
      nextTries.follow(profile.id, { isRefresh, shortfall: loadFailureOf(error) });
    } finally {
      loads.endBackground(profile.id, stop);
    }
  };

  async #load(profile: ProviderProfile, isRefresh: boolean, signal: AbortSignal): Promise<void> {
    const { profiles, catalogues, pendingInvalidations, tellOfExpiry } = this.#services;
    const { id } = profile;
    const shouldApply = createShouldApply(profiles, profile, signal);
    // An address that cannot be used ends the load without an error, and so without a further try:
    // asking again would not change it.
    if (!isValidProviderUrl(providerUrlOf(profile))) return;

    const sourceGeneration = await this.#services.nextProviderSourceGeneration(id);
    if (!shouldApply()) return;
    // From here on there are two profiles: source is what gets read, while settling and the word
    // of expiry keep to the profile people know. They differ only for a share link, which is
    // replaced by the playlist it leads to.
    let source = profile;
    if (profile.type === 'linkvane') {
      const account = await readShareLink(profile, catalogues.loaders, { signal, logFailure: false });
      if (!shouldApply()) return;
      // The account facts are kept before the expiry is looked at, so they are up to date even if
      // the profile then stays.
      profiles.updateProfileInfo(id, account.providerInfo);
      if (account.isExpired) {
        // The removal gets shouldApply to ask for itself, and people are told only if the profile
        // has really been removed.
        if (await profiles.removeProfileIf(id, shouldApply)) tellOfExpiry(profile);
        return;
      }
      source = account.playlist;
    }
    const summary = await catalogues.load(source, {
      forceUpdate: isRefresh,
      sourceGeneration,
      signal,
      shouldApply,
    });
    if (!summary || !shouldApply()) return;
    // Only an import has changed the database; a result without one leaves what is shown as it is.
    if (summary.importedToDatabase) this.#services.invalidateLibrary();
    await settleLoad(this.#services, { profile, isRefresh, summary, shouldApply });
    // A failed catalogue ends the load before the guide. Otherwise a guide that still lasts is
    // enough for a first load, but not for a refresh. A pending change of source always counts as
    // a refresh, so it cannot leave here because of a guide of the former source.
    if (summary.failure || (!isRefresh && (await hasProviderGuide(id)))) return;

    const options = { signal, shouldApply, countsOverride: summary.counts };
    const guide = await this.#loadGuide(source, options, isRefresh);
    // Both halves have to be whole: with one section in error, or a guide that came only from the
    // cache, the change of source stays pending and the next load is a refresh again.
    if (!hasSectionErrors(summary) && guide.isComplete)
      await pendingInvalidations.completePendingProviderInvalidation(id, shouldApply);
  }

  async #loadGuide(
    profile: ProviderProfile,
    options: LoadEpgOptions & { shouldApply(): boolean },
    refresh = false,
  ): Promise<GuideOutcome> {
    const { loads, loadEPG } = this.#services;
    // Guides load one at a time, the latest wins: this one must not end the one that people wait for.
    while (loads.foregroundProfileId !== undefined) await delay(FOREGROUND_WAIT_MS, options.signal);
    // The outcome is filled in by onResult while loadEPG runs, so isComplete means something only
    // after the wait below.
    const guide = new GuideOutcome(this.#services, profile.id, options.shouldApply);
    await loadEPG(refresh, {
      ...options,
      preferCache: true,
      profileOverride: profile,
      onResult: guide.onResult,
      // Without a listener it would be told on the load panel.
      onProgress() {},
    });
    return guide;
  }
}
