import type { TranslationKey } from '../../core/i18n/resources';
import {
  getProviderPrimaryEpgUrl,
  normalizeEpgSourceUrl,
  withPrimaryEpgUrl,
} from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile } from '../../core/providerProfile';
import { checkAccount } from '../../providers/checkAccount';
import { readStalkerSource, stalkerSourceFault } from '../../providers/stalker/readStalkerSource';

/** What is typed in the editor of a provider. */
export interface ProviderEditDraft {
  name: string;
  url: string;
  username: string;
  password: string;
  macAddress: string;
  epgUrl: string;
  syncPriority: NonNullable<ProviderProfile['syncPriority']>;
}

export function createProviderEditDraft(profile: ProviderProfile): ProviderEditDraft {
  const { type, name, url, serverUrl, portalEndpoint, username, password, macAddress, syncPriority } =
    profile;
  const isXtream = type === 'xtream';
  const isStalker = type === 'stalker';
  return {
    name,
    url: (isStalker ? portalEndpoint || url : url || serverUrl) ?? '',
    username: (isXtream && username) || '',
    password: (isXtream && password) || '',
    macAddress: (isStalker && macAddress) || '',
    epgUrl: getProviderPrimaryEpgUrl(profile) ?? '',
    syncPriority: (isXtream && syncPriority) || 'normal',
  };
}

export function isProviderEditDraftChanged(profile: ProviderProfile, draft: ProviderEditDraft): boolean {
  return JSON.stringify(createProviderEditDraft(profile)) !== JSON.stringify(draft);
}

type EditedProfile = { profile: ProviderProfile } | { fault: TranslationKey };

/** The edited profile, or the first thing that is wrong with it. A portal is asked whether it knows the device. */
export async function readProviderEdit(
  profile: ProviderProfile,
  draft: ProviderEditDraft,
): Promise<EditedProfile> {
  const [name, url, username, password] = [draft.name, draft.url, draft.username, draft.password].map(
    (text) => text.trim(),
  );
  if (!name || !url) return { fault: 'welcome.errorRequired' };
  if (!normalizeEpgSourceUrl(url)) return { fault: 'welcome.errorUrlScheme' };
  let edited: ProviderProfile = { ...profile, name, url };
  if (profile.type === 'xtream') {
    if (!username || !password) return { fault: 'welcome.errorXtreamCreds' };
    edited = { ...edited, username, password, syncPriority: draft.syncPriority };
  }
  if (profile.type === 'stalker') {
    const { portalEndpoint: _, ...rest } = edited;
    try {
      edited = { ...rest, ...readStalkerSource(draft, profile) };
    } catch (error) {
      return { fault: stalkerSourceFault(error) };
    }
    const refusal = await checkAccount(edited);
    if (refusal) return { fault: refusal };
  }
  const guide = draft.epgUrl.trim();
  if (guide && !normalizeEpgSourceUrl(guide)) return { fault: 'welcome.errorEpgScheme' };
  return { profile: withPrimaryEpgUrl(edited, isDefaultGuide(guide, profile, edited) ? undefined : guide) };
}

/** The field shows the server's own guide, whose address holds the login: with a new login it would be out of date. */
function isDefaultGuide(guide: string, ...profiles: ProviderProfile[]): boolean {
  return profiles.some(
    (profile) => getProviderPrimaryEpgUrl(withPrimaryEpgUrl(profile, undefined)) === guide,
  );
}
