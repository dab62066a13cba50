import { setProviderUserAgent } from '../core/http/providerUserAgent';
import { translationService } from '../core/i18n/translationService';
import { logger } from '../core/logging/logger';
import { sanitizeError } from '../core/logging/redaction';
import { loadIptvEpg } from '../epg/load/loadIptvEpg';
import { joinProviderLibraryDatabase } from '../library/catalogue/providerLibraryDatabase';
import { joinEpgDatabase } from '../library/guide/epgDatabase';
import { loadM3ULibrary } from '../providers/m3u/loadM3ULibrary';
import { loadStalkerLibrary } from '../providers/stalker/loadStalkerLibrary';
import { listPlaybackCommands } from '../providers/stalker/playbackCommands';
import { shareSignIns, takeOverSession } from '../providers/stalker/portalSessions';
import { loadXtreamLibrary } from '../providers/xtream/loadXtreamLibrary';
import type { ImportSettings, ImportsScript, TellNews } from './importsScript';

/** Nobody waits for an import as for a channel: here the page signs in, and the import goes on with its session. */
const SIGN_IN_PATIENCE_MS = 3_000;

interface ImportsOptions {
  runTurn(id: number): Promise<void>;
  onAttach(tell: TellNews): void;
}

async function follow({ language, userAgent }: ImportSettings): Promise<void> {
  setProviderUserAgent(userAgent);
  if (translationService.language !== language) await translationService.changeLanguage(language);
}

export function createImports({ runTurn, onAttach }: ImportsOptions): ImportsScript {
  const loads = new Set<Promise<unknown>>();
  let followUp = async (_signal: AbortSignal) => {};

  function run<T>(settings: ImportSettings, load: () => Promise<T>): Promise<T> {
    const running = follow(settings).then(load);
    loads.add(running);
    const forget = () => loads.delete(running);
    running.then(forget, forget);
    return running;
  }

  return {
    attach(sessions, tell) {
      joinProviderLibraryDatabase();
      joinEpgDatabase();
      for (const [key, session] of sessions) takeOverSession(key, session);
      shareSignIns({ tell: (key, session) => tell('signIn', key, session), patienceMs: SIGN_IN_PATIENCE_MS });
      const log =
        (level: 'warn' | 'error') =>
        (...values: unknown[]) =>
          tell('log', level, values.map(sanitizeError));
      logger.warn = log('warn');
      logger.error = log('error');
      onAttach(tell);
      return new Promise<never>(() => {});
    },
    runTurn,
    takeOverSession: async (key, session) => takeOverSession(key, session),
    whenDone: async () => void (await Promise.allSettled(loads)),

    // The page reads the aliases from the library, whatever becomes of this thread.
    loadM3ULibrary: (settings, profile, options) =>
      run(settings, () => loadM3ULibrary(profile, { ...options, onIdentityMigration: async () => {} })),
    loadXtreamLibrary: (settings, options) => run(settings, () => loadXtreamLibrary(options)),
    loadStalkerLibrary: (settings, profile, options) =>
      run(settings, async () => {
        const result = await loadStalkerLibrary(profile, options);
        return { result, commands: listPlaybackCommands() };
      }),

    loadIptvEpg: (settings, { isBatchUnsupported, markBatchUnsupported, ...request }) =>
      run(settings, async () => {
        // The signal of the load ends with it.
        let stop: AbortSignal | undefined;
        const result = await loadIptvEpg({
          ...request,
          shouldContinue: () => !stop?.aborted,
          isXtreamBatchUnsupportedProfile: () => isBatchUnsupported,
          markXtreamBatchUnsupportedProfile: markBatchUnsupported,
        });
        if (result.status !== 'loaded') return { result, hasFollowUp: false };
        const { afterApply, ...loaded } = result;
        followUp = async (signal) => {
          stop = signal;
          await afterApply?.();
        };
        return { result: loaded, hasFollowUp: afterApply !== undefined };
      }),
    followUp: (signal) => followUp(signal),
  };
}
