import { setProviderUserAgent } from '../core/http/providerUserAgent';
import { translationService } from '../core/i18n/translationService';
import { logger } from '../core/logging/logger';
import { sanitizeError } from '../core/logging/redaction';
import { loadIptvEpg } from '../epg/load/loadIptvEpg';
import { joinProviderLibraryDatabase } from '../library/catalogue/providerLibraryDatabase';
import { joinEpgDatabase } from '../library/guide/epgDatabase';
import type { M3UIdentityAlias } from '../library/libraryTypes';
import { loadM3ULibrary } from '../providers/m3u/loadM3ULibrary';
import { loadStalkerLibrary } from '../providers/stalker/loadStalkerLibrary';
import { listPlaybackCommands } from '../providers/stalker/playbackCommands';
import { followSignIns, takeOverSession } from '../providers/stalker/portalSessions';
import { loadXtreamLibrary } from '../providers/xtream/loadXtreamLibrary';
import type { ImportSettings, ImportsScript, TellNews } from './importsScript';

interface ImportsOptions {
  runTurn(id: number): Promise<void>;
  onAttach(tell: TellNews): void;
}

async function follow({ language, userAgent }: ImportSettings): Promise<void> {
  setProviderUserAgent(userAgent);
  if (translationService.language !== language) await translationService.changeLanguage(language);
}

export function createImports({ runTurn, onAttach }: ImportsOptions): ImportsScript {
  joinProviderLibraryDatabase();
  joinEpgDatabase();
  let followUp = async () => {};

  return {
    attach(sessions, tell) {
      for (const [key, session] of sessions) takeOverSession(key, session);
      followSignIns((key, session) => tell('signIn', key, session));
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

    async loadM3ULibrary(settings, profile, options) {
      await follow(settings);
      const aliases: M3UIdentityAlias[] = [];
      const result = await loadM3ULibrary(profile, {
        ...options,
        onIdentityMigration: async (found) => void aliases.push(...found),
      });
      return { result, aliases };
    },
    async loadXtreamLibrary(settings, options) {
      await follow(settings);
      return loadXtreamLibrary(options);
    },
    async loadStalkerLibrary(settings, profile, options) {
      await follow(settings);
      const result = await loadStalkerLibrary(profile, options);
      return { result, commands: listPlaybackCommands() };
    },

    async loadIptvEpg(settings, { isBatchUnsupported, markBatchUnsupported, ...request }) {
      await follow(settings);
      const result = await loadIptvEpg({
        ...request,
        isXtreamBatchUnsupportedProfile: () => isBatchUnsupported,
        markXtreamBatchUnsupportedProfile: markBatchUnsupported,
      });
      if (result.status !== 'loaded') return { result, hasFollowUp: false };
      const { afterApply, ...loaded } = result;
      followUp = afterApply ?? (async () => {});
      return { result: loaded, hasFollowUp: afterApply !== undefined };
    },
    followUp: () => followUp(),
  };
}
