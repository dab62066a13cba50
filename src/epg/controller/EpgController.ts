import { isDiskFull } from '../../core/database/isDiskFull';
import { logger } from '../../core/logging/logger';
import {
  getProviderProfileSourceSignature,
  isProviderProfileSourceCurrent,
} from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX } from '../../core/storage/storageKeys';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { createShouldContinue, type ShouldContinue } from '../../core/timing/createShouldContinue';
import type { EpgRecord } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import type { LibraryLoadCounts, LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import { createXtreamArchiveEpgLoader } from '../archive/createXtreamArchiveEpgLoader';
import { ChannelPrograms } from '../channels/ChannelPrograms';
import type { EpgLoadResult, MissingEpgSources } from '../load/epgLoadTypes';
import { EPG_MIN_RELOAD_INTERVAL_MS, type loadIptvEpg } from '../load/loadIptvEpg';
import { createPortalEpgLoader } from '../portal/createPortalEpgLoader';
import {
  type EpgRefreshStatus,
  getMissingEpgSources,
  parseEpgRefreshStatus,
  updateEpgRefreshStatus,
} from '../refreshStatus/epgRefreshStatus';
import { createEpgReads } from './createEpgReads';
import { releaseLoadPanel, showOnLoadPanel } from './loadPanel';
import { type ProgressListener, SharedProgress } from './SharedProgress';

/** How often a retry looks whether the running load has ended. */
const RETRY_WAIT_MS = 1_000;

export interface EpgControllerServices {
  getProfiles(): readonly ProviderProfile[];
  getCurrentProfile(): ProviderProfile | null | undefined;
  /** The guide on screen. */
  getEpg(): EpgRecord;
  setEpg(epg: EpgRecord): void;
  getProfileEpgs(): ReadonlyMap<string, EpgRecord>;
  setProfileEpgs(epgs: ReadonlyMap<string, EpgRecord>): void;
  /** A portal has told of some channels more than the guide had. */
  tellGuideHasGrown(): void;
  /** Guide documents that are loaded for every provider. */
  getGlobalAdditionalEpgUrls(): readonly string[];
  /** While a library loads, the panel is not the guide's. */
  isLibraryLoading(): boolean;
  setLibraryLoadStatus(update: (status: LibraryLoadStatus) => LibraryLoadStatus): void;
  /** The guide on screen did not fit on the disk. */
  tellDiskFull(): void;
  loadIptvEpg: typeof loadIptvEpg;
}

export interface LoadEpgOptions {
  /** In place of the current profile. */
  profileOverride?: ProviderProfile;
  /** None: the load finds the profile's channels itself. */
  channelsOverride?: readonly LibraryChannel[];
  /** What the load panel counts. */
  countsOverride?: LibraryLoadCounts;
  preferCache?: boolean;
  /** A forced load asks only for what the last one has missed, as far as that is known. */
  isRetry?: boolean;
  signal?: AbortSignal;
  /** False once the load may neither write nor publish. */
  shouldApply?(): boolean;
  onProgress?(progress: LibraryLoadProgress): void;
  /** Waited for; its failure is the only one that reaches the caller. */
  onResult?(result: EpgLoadResult): unknown;
}

/** One load, shared by all who ask for the same. */
interface EpgRun {
  profile: ProviderProfile;
  key: string;
  stop: AbortController;
  progress: SharedProgress;
  result: Promise<EpgLoadResult>;
}

/** A load that is to come by itself. */
interface DueLoad {
  dueAt: number;
  forceUpdate: boolean;
  isRetry: boolean;
}

interface LastLoad {
  signature: string;
  startedAt: number;
  /** While it runs: what is due for its provider if nothing comes of it. */
  getDue?(): DueLoad | undefined;
}

const isEmpty = (epg: EpgRecord) => Object.keys(epg).length === 0;
const STALE: EpgLoadResult = { status: 'stale' };

/**
 * The one place that refreshes guides: one load at a time, a newer one ends the older. It keeps the outcome of each
 * profile's last load and tries again when that says so.
 */
export class EpgController {
  readonly #services: EpgControllerServices;
  // New account facts come with every load of the library: they make no other provider.
  readonly #isSourceCurrent = (profile: ProviderProfile) =>
    isProviderProfileSourceCurrent(
      this.#services.getProfiles(),
      profile.id,
      getProviderProfileSourceSignature(profile),
    );
  readonly #channelPrograms = new ChannelPrograms();
  readonly #archive = createXtreamArchiveEpgLoader(this.#isSourceCurrent, this.#channelPrograms);
  readonly #portals = createPortalEpgLoader(
    this.#isSourceCurrent,
    () => this.#services.tellGuideHasGrown(),
    this.#channelPrograms,
  );
  readonly #writeStatus = createAsyncMutationQueue();
  readonly #retries = new Map<string, DueLoad & { cancel: Off }>();
  readonly #lastLoads = new Map<string, LastLoad>();
  readonly #batchInflightRequests = new Map<string, Promise<unknown>>();
  readonly #unsupportedBatchProfiles = new Set<string>();
  #run: EpgRun | undefined;
  #latestStop: AbortController | undefined;
  /** A guide on screen that counts as gone until another one takes its place. */
  #forgottenEpg: EpgRecord | undefined;

  readonly followChannelNews = this.#channelPrograms.subscribe;
  readonly loadEpgWindowForChannels;
  readonly getEpgBoundsForChannels;
  readonly hasCatchup;
  readonly getCatchupUrl;

  constructor(services: EpgControllerServices) {
    this.#services = services;
    const { getProfiles, getCurrentProfile } = services;
    const reads = createEpgReads({
      ...{ getProfiles, getCurrentProfile, archive: this.#archive, portals: this.#portals },
      channelPrograms: this.#channelPrograms,
    });
    this.loadEpgWindowForChannels = reads.loadEpgWindowForChannels;
    this.getEpgBoundsForChannels = reads.getEpgBoundsForChannels;
    this.hasCatchup = reads.hasCatchup;
    this.getCatchupUrl = reads.getCatchupUrl;
  }

  /** Completes when the load, or the equal one that it joined, has ended. */
  readonly loadEPG = async (forceUpdate = false, options: LoadEpgOptions = {}): Promise<void> => {
    const { signal, onResult } = options;
    const shouldApply = createShouldContinue({ signal, shouldContinue: options.shouldApply });
    const profile = options.profileOverride ?? this.#services.getCurrentProfile();
    if (!profile) return;
    const signature = JSON.stringify([profile, this.#services.getGlobalAdditionalEpgUrls()]);
    const key = JSON.stringify([signature, forceUpdate, !!options.preferCache, !!options.isRetry]);
    if (!forceUpdate && !this.#run && this.#wasJustLoaded(profile, signature)) return;

    const running = this.#run;
    // A run that was stopped has no result to share.
    if (running?.key === key && !running.stop.signal.aborted) {
      const shouldJoin = createShouldContinue({ signal: running.stop.signal, shouldContinue: shouldApply });
      const leave = running.progress.join(
        this.#progressListener(running.progress, profile, options, shouldJoin),
      );
      const result = await running.result.finally(leave);
      if (shouldJoin() && result.status !== 'stale') await onResult?.(result);
      return;
    }

    this.#latestStop?.abort();
    // Whoever takes the place of another load may leave before the guide has come.
    const dueBefore = this.#cancelRetry(profile.id) ?? this.#lastLoads.get(profile.id)?.getDue?.();
    const stop = new AbortController();
    const follow = () => stop.abort(signal?.reason);
    if (signal?.aborted) follow();
    signal?.addEventListener('abort', follow, { once: true });
    this.#latestStop = stop;
    const startedAt = clock.monotonicNow();
    // Its caller still waits: another load has taken its place.
    const getDue = () =>
      shouldApply() ? { dueAt: startedAt, forceUpdate, isRetry: !!options.isRetry } : dueBefore;
    const thisLoad: LastLoad = { signature, startedAt, getDue };
    this.#lastLoads.set(profile.id, thisLoad);

    const progress = new SharedProgress();
    const shouldContinue = createShouldContinue({ signal: stop.signal, shouldContinue: shouldApply });
    progress.join(this.#progressListener(progress, profile, options, shouldContinue));
    const result = this.#load(profile, forceUpdate, options, stop.signal, progress, shouldContinue);
    const run: EpgRun = { profile, key, stop, progress, result };
    this.#run = run;
    try {
      const { status } = await result;
      // Nobody else would ask for this guide again.
      if (status === 'stale' && this.#lastLoads.get(profile.id) === thisLoad) {
        this.#lastLoads.delete(profile.id);
        const due = getDue();
        if (due) this.#planRetry(profile.id, due.dueAt - clock.monotonicNow(), due.forceUpdate, due.isRetry);
      }
    } finally {
      thisLoad.getDue = undefined;
      signal?.removeEventListener('abort', follow);
      if (this.#run === run) this.#run = undefined;
      // A load that took this one's place may have nothing to show on the panel.
      if (progress.isOnPanel && !this.#run?.progress.isOnPanel && !this.#services.isLibraryLoading()) {
        this.#services.setLibraryLoadStatus((status) => releaseLoadPanel(status, profile));
      }
    }
  };

  /** For a profile whose caches are dropped. */
  readonly clearEpgRuntimeForProfile = (profileId: string): void => {
    this.#archive.clear(profileId);
    this.#portals.clear(profileId);
    this.#channelPrograms.clear(profileId);
    this.#lastLoads.delete(profileId);
    this.#cancelRetry(profileId);
    if (this.#run?.profile.id === profileId) this.#run.stop.abort();
    this.#unsupportedBatchProfiles.delete(profileId);
    if (this.#services.getCurrentProfile()?.id === profileId) this.#forgottenEpg = this.#services.getEpg();
  };

  readonly clearAllEpgRuntime = (): void => {
    this.stop();
    this.#run = undefined;
    this.#forgottenEpg = this.#services.getEpg();
    this.#batchInflightRequests.clear();
    this.#unsupportedBatchProfiles.clear();
  };

  /** Ends what is running and what is planned. */
  stop(): void {
    this.#archive.clear();
    this.#portals.clear();
    this.#channelPrograms.clear();
    this.#latestStop?.abort();
    this.#lastLoads.clear();
    for (const profileId of [...this.#retries.keys()]) this.#cancelRetry(profileId);
  }

  #isCurrentProfile(profile: ProviderProfile): boolean {
    return this.#services.getCurrentProfile()?.id === profile.id;
  }

  /** The profile's guide on screen, unless it is empty or counts as gone. */
  #epgOnScreen(profile: ProviderProfile): EpgRecord | undefined {
    const epg = this.#services.getEpg();
    return this.#isCurrentProfile(profile) && epg !== this.#forgottenEpg && !isEmpty(epg) ? epg : undefined;
  }

  #wasJustLoaded(profile: ProviderProfile, signature: string): boolean {
    const last = this.#lastLoads.get(profile.id);
    if (last?.signature !== signature) return false;
    if (clock.monotonicNow() - last.startedAt >= EPG_MIN_RELOAD_INTERVAL_MS) return false;
    return this.#services.getProfileEpgs().has(profile.id) || this.#epgOnScreen(profile) !== undefined;
  }

  async #load(
    profile: ProviderProfile,
    forceUpdate: boolean,
    options: LoadEpgOptions,
    signal: AbortSignal,
    progress: SharedProgress,
    shouldContinue: ShouldContinue,
  ): Promise<EpgLoadResult> {
    const missing = forceUpdate && !options.isRetry ? undefined : await this.#readMissingSources(profile.id);
    let result: EpgLoadResult = await this.#services.loadIptvEpg({
      profile,
      channels: options.channelsOverride ?? [],
      forceUpdate: forceUpdate && !missing,
      missing,
      preferCache: options.preferCache,
      shouldContinue,
      signal,
      onProgress: (event) => {
        if (shouldContinue()) progress.report(event);
      },
      additionalEpgUrls: this.#services.getGlobalAdditionalEpgUrls(),
      batchInflightRequests: this.#batchInflightRequests,
      isXtreamBatchUnsupportedProfile: (id) => this.#unsupportedBatchProfiles.has(id),
      markXtreamBatchUnsupportedProfile: (id) => this.#unsupportedBatchProfiles.add(id),
    });
    if (result.published) for (const each of [this.#archive, this.#portals]) each.forgetAnswers(profile.id);
    if (!shouldContinue()) return STALE;
    if (result.status === 'loaded' && result.afterApply) {
      try {
        await result.afterApply();
      } catch (error) {
        if (shouldContinue()) logger.warn('[EPG] Publication failed', error);
        const foundNoRoom = result.foundNoRoom || isDiskFull(error);
        result = { status: 'unchanged', reason: 'failed', successfulCheck: false, foundNoRoom };
      }
      if (!shouldContinue()) return STALE;
    }
    await this.#recordOutcome(profile.id, result, shouldContinue);
    if (!shouldContinue()) return STALE;
    await options.onResult?.(result);
    if (!shouldContinue()) return STALE;
    if (result.foundNoRoom && this.#isCurrentProfile(profile)) this.#services.tellDiskFull();
    if (result.status === 'loaded') {
      const epg = result.hydrationFailed ? this.#copyOfPresentEpg(profile) : result.data;
      this.#services.setProfileEpgs(new Map(this.#services.getProfileEpgs()).set(profile.id, epg));
      if (this.#isCurrentProfile(profile)) this.#services.setEpg(epg);
    }
    return result;
  }

  /** A new record of the same guide: what shows it stays, what reads the database by it reads anew. */
  #copyOfPresentEpg(profile: ProviderProfile): EpgRecord {
    const present = this.#epgOnScreen(profile) ?? this.#services.getProfileEpgs().get(profile.id);
    return Object.assign(Object.create(null), present);
  }

  async #readStatus(profileId: string): Promise<EpgRefreshStatus | undefined> {
    return parseEpgRefreshStatus(
      await AsyncStorage.getItem(EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX + profileId),
    );
  }

  async #readMissingSources(profileId: string): Promise<MissingEpgSources | undefined> {
    const status = await this.#readStatus(profileId).catch(() => undefined);
    return getMissingEpgSources(status, clock.now());
  }

  async #recordOutcome(
    profileId: string,
    result: EpgLoadResult,
    shouldContinue: ShouldContinue,
  ): Promise<void> {
    try {
      await this.#writeStatus(async () => {
        if (!shouldContinue()) return;
        const previous = await this.#readStatus(profileId);
        if (!shouldContinue()) return;
        const status = updateEpgRefreshStatus(previous, result, clock.now());
        await AsyncStorage.setItem(EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX + profileId, JSON.stringify(status));
        if (status.retryAt !== null && shouldContinue()) {
          this.#planRetry(profileId, status.retryAt - clock.now());
        }
      });
    } catch (error) {
      logger.warn('[EPG] Failed to persist refresh outcome', error);
    }
  }

  /** Gives the repetition that was due. */
  #cancelRetry(profileId: string): DueLoad | undefined {
    const retry = this.#retries.get(profileId);
    retry?.cancel();
    this.#retries.delete(profileId);
    return retry;
  }

  #planRetry(profileId: string, delayMs: number, forceUpdate = true, isRetry = true): void {
    this.#cancelRetry(profileId);
    const retry = () => {
      // A retry must not end a load that somebody waits for.
      if (this.#run) return this.#planRetry(profileId, RETRY_WAIT_MS, forceUpdate, isRetry);
      this.#retries.delete(profileId);
      const profileOverride = this.#services.getProfiles().find(({ id }) => id === profileId);
      if (!profileOverride) return;
      this.loadEPG(forceUpdate, { profileOverride, isRetry }).catch((error) =>
        logger.warn('[EPG] Retry failed', error),
      );
    };
    const waitMs = Math.max(0, delayMs);
    const dueAt = clock.monotonicNow() + waitMs;
    this.#retries.set(profileId, { dueAt, forceUpdate, isRetry, cancel: clock.setTimer(retry, waitMs) });
  }

  /** Who gives no listener of his own gets the load panel, as far as the load is about what is on screen. */
  #progressListener(
    progress: SharedProgress,
    profile: ProviderProfile,
    { onProgress, countsOverride }: LoadEpgOptions,
    shouldContinue: ShouldContinue,
  ): ProgressListener {
    const drivesPanel = !onProgress && this.#isCurrentProfile(profile);
    return (event) => {
      if (!shouldContinue()) return;
      onProgress?.(event);
      if (!drivesPanel || this.#services.isLibraryLoading()) return;
      progress.isOnPanel = true;
      this.#services.setLibraryLoadStatus((status) =>
        showOnLoadPanel(status, profile, event, countsOverride),
      );
    };
  }
}
