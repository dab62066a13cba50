import {
  getAdditionalEpgUrls,
  getProviderPrimaryEpgUrl,
  normalizeAdditionalEpgUrls,
} from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile } from '../../core/providerProfile';
import { resolveLinkvaneConfig } from '../../providers/linkvane/resolveLinkvaneConfig';

/** The guide documents of a profile in load order: its own first, the ones for every provider last. */
export async function resolveEpgUrlsForProfile(
  profile: ProviderProfile,
  additionalEpgUrls: readonly string[] = [],
  signal?: AbortSignal,
): Promise<string[]> {
  let primary = getProviderPrimaryEpgUrl(profile);
  if (!primary && profile.type === 'linkvane') {
    primary = (await resolveLinkvaneConfig(profile.url ?? '', signal)).epgUrl;
  }
  return normalizeAdditionalEpgUrls([primary, ...getAdditionalEpgUrls(profile), ...additionalEpgUrls]);
}
