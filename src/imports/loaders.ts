import { logger } from '../core/logging/logger';
import type { EpgLoadOptions, EpgLoadResult } from '../epg/load/epgLoadTypes';
import { loadIptvEpg } from '../epg/load/loadIptvEpg';
import {
  getPendingM3UIdentityAliases,
  initializeProviderLibraryDatabase,
} from '../library/catalogue/providerLibrary';
import { scriptThreads } from '../native/scriptThreads';
import { loadM3ULibrary } from '../providers/m3u/loadM3ULibrary';
import { loadStalkerLibrary } from '../providers/stalker/loadStalkerLibrary';
import { takeOverPlaybackCommands } from '../providers/stalker/playbackCommands';
import { loadXtreamLibrary } from '../providers/xtream/loadXtreamLibrary';
import { ImportThread } from './ImportThread';

export interface ImportLoaders {
  loadM3ULibrary: typeof loadM3ULibrary;
  loadXtreamLibrary: typeof loadXtreamLibrary;
  loadStalkerLibrary: typeof loadStalkerLibrary;
  loadIptvEpg: typeof loadIptvEpg;
}

const inThisThread: ImportLoaders = { loadM3ULibrary, loadXtreamLibrary, loadStalkerLibrary, loadIptvEpg };

/** The same loads, run by the thread. Whether a load is still wanted is asked here, each time before it writes. */
export function loadersOf(thread: ImportThread): ImportLoaders {
  return {
    async loadM3ULibrary(profile, options = {}) {
      const { shouldPersist, onIdentityMigration, signal, ...plain } = options;
      // They are stored with the library: what people have made of its items follows also after a kill.
      const migrate = async () => {
        const changes = onIdentityMigration ? await getPendingM3UIdentityAliases() : [];
        if (changes.length > 0) await onIdentityMigration?.(changes);
      };
      const load = thread.run({ signal, isWanted: shouldPersist }, (script, settings, stop) =>
        script.loadM3ULibrary(settings, profile, { ...plain, signal: stop }),
      );
      load
        .catch(async () => {
          // It may have published a section, or be about to: whoever stopped it does not wait for that.
          const db = await initializeProviderLibraryDatabase();
          await db.exclusive(async () => {});
          await migrate();
        })
        .catch((error) => logger.warn('[M3U] Identity migration deferred', error));
      const result = await load;
      await migrate();
      return result;
    },
    loadXtreamLibrary({ shouldWriteCache, signal, ...plain }) {
      return thread.run({ signal, isWanted: shouldWriteCache }, (script, settings, stop) =>
        script.loadXtreamLibrary(settings, { ...plain, signal: stop }),
      );
    },
    async loadStalkerLibrary(profile, options = {}) {
      const { shouldPersist, clientFactory: _, signal, ...plain } = options;
      const { result, commands } = await thread.run(
        { signal, isWanted: shouldPersist },
        (script, settings, stop) => script.loadStalkerLibrary(settings, profile, { ...plain, signal: stop }),
      );
      takeOverPlaybackCommands(commands);
      return result;
    },
    loadIptvEpg: (options) => loadEpg(thread, options),
  };
}

async function loadEpg(thread: ImportThread, options: EpgLoadOptions): Promise<EpgLoadResult> {
  const { shouldContinue, signal, batchInflightRequests: _, ...rest } = options;
  const { isXtreamBatchUnsupportedProfile, markXtreamBatchUnsupportedProfile, ...plain } = rest;
  const { id } = options.profile;
  const wanted = { signal, isWanted: shouldContinue };
  try {
    const { result, hasFollowUp } = await thread.run(wanted, (script, settings, stop) =>
      script.loadIptvEpg(settings, {
        ...plain,
        signal: stop,
        isBatchUnsupported: isXtreamBatchUnsupportedProfile?.(id) ?? false,
        markBatchUnsupported: () => markXtreamBatchUnsupportedProfile?.(id),
      }),
    );
    if (result.status !== 'loaded' || !hasFollowUp) return result;
    return { ...result, afterApply: () => thread.run(wanted, (script, _, stop) => script.followUp(stop)) };
  } catch (error) {
    // Its own failures are part of its result: it was stopped, or its thread has ended.
    if (signal?.aborted || shouldContinue?.() === false) return { status: 'stale' };
    logger.warn('[EPG] The thread of the load has ended', error);
    return { status: 'unchanged', reason: 'failed', successfulCheck: false };
  }
}

/** What brings libraries and guides in: beside the page wherever the device can do that. */
export const importLoaders = scriptThreads ? loadersOf(new ImportThread(scriptThreads)) : inThisThread;
