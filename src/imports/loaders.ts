import { logger } from '../core/logging/logger';
import { createAsyncMutationQueue } from '../core/timing/createAsyncMutationQueue';
import type { EpgLoadOptions, EpgLoadResult } from '../epg/load/epgLoadTypes';
import { loadIptvEpg } from '../epg/load/loadIptvEpg';
import {
  getPendingM3UIdentityAliases,
  initializeProviderLibraryDatabase,
} from '../library/catalogue/providerLibrary';
import type { LibrarySection } from '../library/libraryTypes';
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

type M3ULoad = typeof loadM3ULibrary;

/**
 * What people have made of a playlist's items follows them after each section: until the whole list has come, what they have
 * locked would be open. The changes are read from the library, where they are stored with it: so they are carried out
 * whatever becomes of the load, also after a kill.
 */
function withMarks(load: M3ULoad): M3ULoad {
  return async (profile, options = {}) => {
    const { onIdentityMigration } = options;
    if (!onIdentityMigration) return load(profile, options);
    const inOrder = createAsyncMutationQueue();
    const moved = new Set<LibrarySection>();
    const migrate = (only?: LibrarySection) =>
      inOrder(async () => {
        const changes = await getPendingM3UIdentityAliases();
        // Those of other playlists may be half there, and only all together tell of films that were channels.
        const due = changes.filter(
          ({ providerId, section }) =>
            providerId === profile.id && (only ? section === only : !moved.has(section)),
        );
        if (due.length > 0) await onIdentityMigration(due);
        if (only) moved.add(only);
      });
    const defer = (error: unknown) => logger.warn('[M3U] Identity migration deferred', error);

    const loading = load(profile, {
      ...options,
      onIdentityMigration: async () => {},
      onSectionChange: (section) => migrate(section).catch(defer),
    });
    loading
      .catch(async () => {
        // It may have published a section, or be about to: whoever stopped it does not wait for that.
        const db = await initializeProviderLibraryDatabase();
        await db.exclusive(async () => {});
        await migrate();
      })
      .catch(defer);
    const result = await loading;
    await migrate();
    return result;
  };
}

const inThisThread: ImportLoaders = {
  loadM3ULibrary: withMarks(loadM3ULibrary),
  loadXtreamLibrary,
  loadStalkerLibrary,
  loadIptvEpg,
};

/** The same loads, run by the thread. Whether a load is still wanted is asked here, each time before it writes. */
export function loadersOf(thread: ImportThread): ImportLoaders {
  return {
    loadM3ULibrary: withMarks((profile, { shouldPersist, signal, ...plain } = {}) =>
      thread.run({ signal, isWanted: shouldPersist }, (script, settings, stop) =>
        script.loadM3ULibrary(settings, profile, { ...plain, signal: stop }),
      ),
    ),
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
