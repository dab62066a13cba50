import type { ProviderInfo, ProviderProfile } from '../../core/providerProfile';
import type { ProfilesController } from '../profiles/ProfilesController';
import type { CatalogueLoaders } from './CatalogueLoads';

export interface ShareLinkAccount {
  isExpired: boolean;
  providerInfo: Partial<ProviderInfo>;
  /** A share link leads to a playlist, which is loaded in the name of the link's profile. */
  playlist: ProviderProfile;
}

/** Asks the server behind a share link what the link is worth now. */
export async function readShareLink(
  profile: ProviderProfile,
  loaders: Pick<CatalogueLoaders, 'resolveLinkvaneConfig' | 'loadLinkvaneProviderInfo'>,
  options: { signal?: AbortSignal; noCache?: boolean; logFailure?: boolean } = {},
): Promise<ShareLinkAccount> {
  const { signal, noCache, logFailure } = options;
  const config = await loaders.resolveLinkvaneConfig(profile.url ?? '', signal);
  const headers = noCache ? { 'Cache-Control': 'no-cache', Pragma: 'no-cache' } : undefined;
  const account = await loaders.loadLinkvaneProviderInfo(config.apiBase, { signal, headers }, { logFailure });
  const { id, name, icon, additionalEpgUrls, providerInfo, epgUrl } = profile;
  const playlist: ProviderProfile = {
    id,
    name,
    icon,
    additionalEpgUrls,
    providerInfo,
    type: 'm3u',
    url: config.playlistUrl,
    epgUrl: epgUrl || config.epgUrl,
  };
  return { ...account, playlist };
}

/** Tells of each provider that went with its share link, once, however many have found that out. */
export function createExpiryNotice(
  { getProfiles }: Pick<ProfilesController, 'getProfiles'>,
  tell: (name: string) => void,
) {
  const told = new Set<string>();
  return ({ id, name }: ProviderProfile): void => {
    // What could not be removed is still there.
    if (told.has(id) || getProfiles().some((profile) => profile.id === id)) return;
    told.add(id);
    tell(name);
  };
}
