import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ShouldContinue } from '../../core/timing/createShouldContinue';
import { queryChannels } from '../../library/catalogue/providerLibrary';
import type { LibraryChannel } from '../../library/libraryTypes';

const PAGE_CHANNELS = 1500;
const TYPES_WITH_LIBRARY_SCOPE: readonly ProviderProfile['type'][] = ['xtream', 'linkvane', 'stalker'];

export interface EpgChannelScope {
  channels: readonly LibraryChannel[];
  /** The channels come from the stored library, not from the caller. */
  bootstrapped: boolean;
}

/** The channels whose guide is loaded: those that the caller names, else the profile's, up to `most` of them. */
export async function resolveNativeEpgSourceChannels(
  profile: ProviderProfile,
  channels: readonly LibraryChannel[],
  shouldContinue: ShouldContinue,
  most = Number.POSITIVE_INFINITY,
): Promise<EpgChannelScope> {
  const given = { channels, bootstrapped: false };
  if (channels.length > 0 || !TYPES_WITH_LIBRARY_SCOPE.includes(profile.type)) return given;
  const stored: LibraryChannel[] = [];
  try {
    while (stored.length < most && shouldContinue()) {
      const limit = Math.min(PAGE_CHANNELS, most - stored.length);
      const page = await queryChannels(profile.id, { includeAdult: true, limit, offset: stored.length });
      stored.push(...page);
      if (page.length < limit) break;
    }
    return { channels: stored, bootstrapped: true };
  } catch (error) {
    logger.warn('[EPG] Failed to bootstrap EPG channel scope from SQLite', error);
    return given;
  }
}
