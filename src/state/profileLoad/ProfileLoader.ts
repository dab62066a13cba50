import { translationService } from '../../core/i18n/translationService';
import { logger } from '../../core/logging/logger';
import { hasProviderProfileSourceChanged } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { CURRENT_PROFILE_STORAGE_KEY } from '../../core/storage/storageKeys';
import type { LoadEpgOptions } from '../../epg/controller/EpgController';
import type { LibraryLoadResult } from '../../providers/libraryLoadTypes';
import { isLinkvaneExpiredError } from '../../providers/linkvane/LinkvaneExpiredError';
import { loadFailureOf } from '../../providers/loadFailure';
import { requiresLocalProviderCredentials } from '../../providers/profileCredentials';
import type { LibraryStatusController } from '../loadStatus/LibraryStatusController';
import type { ProfilesController } from '../profiles/ProfilesController';
import { type CatalogueLoads, hasSectionErrors } from './CatalogueLoads';
import { createShouldApply } from './createShouldApply';
import { GuideOutcome, type GuideOutcomeServices } from './GuideOutcome';
import { loadErrorText } from './loadErrorText';
import { invalidProviderUrlError, isValidProviderUrl, providerUrlOf } from './providerUrl';
import type { ForegroundLoad, RunningLoads } from './RunningLoads';
import { readStoredLibrary } from './readStoredLibrary';
import { readShareLink } from './ShareLinks';
import { type SettleServices, settleLoad } from './settleLoad';

/** What loads for the screen and loads behind it share. */
export interface LoaderServices extends GuideOutcomeServices, SettleServices {
  loads: RunningLoads;
  profiles: ProfilesController;
  catalogues: CatalogueLoads;
  nextProviderSourceGeneration(profileId: string): Promise<string>;
  loadEPG(forceUpdate: boolean, options: LoadEpgOptions): Promise<void>;
  /** Its share link has taken it away. */
  tellOfExpiry(profile: ProviderProfile): void;
  /** Library views have to read again. */
  invalidateLibrary(): void;
}

export interface ProfileLoaderServices extends LoaderServices {
  status: LibraryStatusController;
  clearEpg(): void;
  whenCachesAreCleared(): Promise<void>;
  whenAdultContentIsKnown(): Promise<void>;
}

interface Run extends ForegroundLoad {
  profile: ProviderProfile;
  refresh: boolean;
  /** A refresh, or what is stored may still be of the profile's former source. */
  forceUpdate: boolean;
  isAutomatic: boolean;
  /** Of the refresh strip. */
  refreshRunId: number;
  shouldApply(): boolean;
}

export interface ProfileLoadResult {
  /** False when the load ran to its end and the provider gave something: a section that it refused follows alone. */
  refreshFailed: boolean;
}

type Outcome = 'complete' | 'partial' | 'failed' | 'superseded';

/** Loads the profile that people are looking at: its catalogue first, then its guide. */
export class ProfileLoader {
  readonly #services: ProfileLoaderServices;

  constructor(services: ProfileLoaderServices) {
    this.#services = services;
  }

  /**
   * A refresh asks the provider for everything again, with the stored library on screen meanwhile. Never fails: what
   * went wrong is in the status.
   */
  readonly loadProfile = async (
    given: ProviderProfile,
    refresh = false,
    isAutomatic = false,
  ): Promise<ProfileLoadResult> => {
    const { loads, profiles, status, nextTries } = this.#services;
    loads.abortBackground(given.id);
    // A screen may still hold the profile as it was before its secrets were added.
    const profile = profiles.list.find(given.id) ?? given;
    if (requiresLocalProviderCredentials(profile)) {
      status.setError(translationService.t('providerCredentialsRequired'));
      return { refreshFailed: true };
    }
    const run = this.#begin(profile, refresh, isAutomatic);
    let outcome: Outcome;
    try {
      outcome = await this.#load(run);
    } catch (error) {
      outcome = run.shouldApply() ? 'failed' : 'superseded';
      if (outcome === 'failed') {
        logger.error('Failed to load profile:', error);
        nextTries.follow(profile.id, { isRefresh: run.forceUpdate, shortfall: loadFailureOf(error) });
        const text = loadErrorText(profile, error);
        if (text !== null) status.setError(text);
      }
    }
    await this.#end(run, outcome);
    return { refreshFailed: outcome === 'failed' || outcome === 'superseded' };
  };

  #begin(profile: ProviderProfile, refresh: boolean, isAutomatic: boolean): Run {
    const { loads, profiles, pendingInvalidations, status } = this.#services;
    const load = loads.beginForeground(profile.id);
    const shouldApply = createShouldApply(profiles, profile, load.stop.signal);
    const forceUpdate = refresh || pendingInvalidations.has(profile.id);
    const run = { ...load, profile, refresh, isAutomatic, forceUpdate, shouldApply };
    status.beginLibraryLoadStatus(profile);
    status.setIsUpdating(refresh);
    if (refresh) return { ...run, refreshRunId: status.beginLibraryRefresh() };
    status.setIsLoading(true);
    status.setError(null);
    this.#clearGuideOfOthers(profile);
    return { ...run, refreshRunId: 0 };
  }

  #isShown(profile: ProviderProfile): boolean {
    const current = this.#services.profiles.getCurrentProfile();
    return current?.id === profile.id && !hasProviderProfileSourceChanged(current, profile);
  }

  #clearGuideOfOthers(profile: ProviderProfile): void {
    if (!this.#isShown(profile)) this.#services.clearEpg();
  }

  async #load(run: Run): Promise<Outcome> {
    const { status, profiles, pendingInvalidations, invalidateLibrary } = this.#services;
    const { profile, refresh, forceUpdate, refreshRunId, stop, shouldApply } = run;
    const { id } = profile;
    /** Every wait is a gap in which the load may have lost its reason. */
    const step = async <T>(work: Promise<T>): Promise<T> => {
      const result = await work;
      if (!shouldApply()) stop.abort();
      stop.signal.throwIfAborted();
      return result;
    };

    await step(this.#services.whenCachesAreCleared());
    const sourceGeneration = await step(this.#services.nextProviderSourceGeneration(id));
    const summary = await step(this.#loadCatalogue(run, sourceGeneration));
    const counts = summary?.counts;

    if (refresh) status.advanceLibraryRefresh(refreshRunId, 'epg');
    if (summary) {
      invalidateLibrary();
      status.advanceLibraryLoadStatus('epg', profile, counts);
      await step(this.#services.whenAdultContentIsKnown());
    }
    this.#clearGuideOfOthers(profile);
    profiles.setCurrentProfile(profiles.list.find(id) ?? profile);
    await step(AsyncStorage.setItem(CURRENT_PROFILE_STORAGE_KEY, id));
    // The library can be shown while the guide, often the slowest part, is on its way.
    if (counts && counts.channels + counts.movies + counts.series > 0) status.setIsLoading(false);

    const guide = new GuideOutcome(this.#services, id, shouldApply);
    await step(
      this.#services.loadEPG(forceUpdate, {
        signal: stop.signal,
        profileOverride: profile,
        countsOverride: counts,
        shouldApply,
        onProgress: (event) => status.advanceLibraryLoadStatus('epg', profile, counts, event),
        onResult: guide.onResult,
      }),
    );

    const isPartial = summary !== null && hasSectionErrors(summary);
    const shortfall = summary?.isAccountRefused ? 'accountRefused' : 'stalker.partialImport';
    if (isPartial) status.setError(translationService.t(shortfall));
    else if (guide.isComplete)
      await step(pendingInvalidations.completePendingProviderInvalidation(id, shouldApply));
    if (refresh) status.advanceLibraryRefresh(refreshRunId, 'applying');
    status.advanceLibraryLoadStatus('applying', profile, counts);
    if (summary) {
      await step(settleLoad(this.#services, { profile, isRefresh: forceUpdate, summary, shouldApply }));
    }
    if (summary?.failure) return 'failed';
    return isPartial ? 'partial' : 'complete';
  }

  async #loadCatalogue(run: Run, sourceGeneration: string): Promise<LibraryLoadResult | null> {
    const { profile, forceUpdate, stop, shouldApply } = run;
    if (!isValidProviderUrl(providerUrlOf(profile))) throw invalidProviderUrlError(profile);
    const stored = forceUpdate ? null : await readStoredLibrary(profile.id);
    if (stored && !stored.isComplete) {
      this.#services.nextTries.follow(profile.id, { isRefresh: false, shortfall: 'missing' });
      return stored.library;
    }
    if (stored && this.#isShown(profile)) {
      // People are in it already, and a large one takes a while to be looked through.
      await this.#services.whenAdultContentIsKnown();
      if (shouldApply()) this.#services.status.setIsLoading(false);
    }
    let source = profile;
    if (profile.type === 'linkvane') {
      try {
        source = await this.#resolveShareLink(run);
      } catch (error) {
        if (!stored || stop.signal.aborted) throw error;
        // No other kind asks its server either, as long as its library is whole.
        return stored.library;
      }
    }
    return this.#services.catalogues.load(source, {
      forceUpdate,
      sourceGeneration,
      signal: stop.signal,
      shouldApply,
      onProgress: (event) =>
        this.#services.status.advanceLibraryLoadStatus('playlist', profile, undefined, event),
    });
  }

  async #resolveShareLink({ profile, refresh, stop }: Run): Promise<ProviderProfile> {
    const { catalogues, profiles, tellOfExpiry } = this.#services;
    const account = await readShareLink(profile, catalogues.loaders, {
      signal: stop.signal,
      noCache: refresh,
    }).catch((error) => {
      if (!isLinkvaneExpiredError(error)) throw error;
      return null;
    });
    stop.signal.throwIfAborted();
    if (account) profiles.updateProfileInfo(profile.id, account.providerInfo);
    if (account && !account.isExpired) return account.playlist;
    await profiles.removeProfileImmediately(profile.id);
    tellOfExpiry(profile);
    stop.abort();
    throw stop.signal.reason;
  }

  async #end(run: Run, outcome: Outcome): Promise<void> {
    const { loads, profiles, status, nextTries } = this.#services;
    const { profile, refresh, isAutomatic, refreshRunId, token } = run;
    const wasLatest = loads.endForeground(token);
    if (refresh) {
      if (outcome === 'complete') status.finishLibraryRefresh(refreshRunId, true);
      // Whoever asks for a refresh gets an answer. One that comes by itself tells of a failure once.
      else if (outcome !== 'superseded' && (nextTries.tell(profile.id, outcome) || !isAutomatic))
        status.finishLibraryRefresh(refreshRunId, false);
      else status.cancelLibraryRefresh(refreshRunId);
      if (status.isLatestRefresh(refreshRunId)) status.setIsUpdating(false);
    }
    // Also after a refresh: it may have ended a first load that screens still wait for.
    if (wasLatest) status.setIsLoading(false);
    status.finishLibraryLoadStatus(token);

    const { currentProfile, libraryScope, profiles: shown } = profiles.published.get();
    const isInScope = libraryScope.type === 'profile' && libraryScope.profileId === profile.id;
    // "Update Now" refreshes the current one, and nobody else would ask again for a first load that it has ended.
    if (!wasLatest && isInScope && loads.foregroundProfileId !== profile.id)
      nextTries.follow(profile.id, { isRefresh: false, shortfall: 'missing' });

    const isOnScreen = (currentProfile?.id ?? profile.id) === profile.id;
    // Whoever is still storing a list without it tells of that, and of what comes in its place.
    const isListed = [...shown, ...profiles.getProfiles()].some(({ id }) => id === profile.id);
    if (wasLatest && isOnScreen && !isListed) {
      profiles.clearLoadedProfileState();
      await AsyncStorage.removeItem(CURRENT_PROFILE_STORAGE_KEY).catch((error) =>
        logger.warn('[Profiles] The current profile is still stored', error),
      );
    }
  }
}
