import type { TranslationKey } from '../../core/i18n/resources';
import { normalizeEpgSourceUrl } from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile, ProviderType } from '../../core/providerProfile';

/** What people type and choose to reach a provider. */
export interface ProviderInput {
  name: string;
  url: string;
  username: string;
  password: string;
  macAddress: string;
  syncPriority: NonNullable<ProviderProfile['syncPriority']>;
}

export function inputOfProfile(profile: ProviderProfile): ProviderInput {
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
    syncPriority: (isXtream && syncPriority) || 'normal',
  };
}

const isEmpty = (text: string) => text.trim() === '';

/** The first thing that is missing, or no address of the web. */
export function findInputFault(
  type: ProviderType,
  { name, url, username, password }: ProviderInput,
): TranslationKey | null {
  // Sync takes no list with a nameless provider in it.
  if (isEmpty(name) || isEmpty(url)) return 'welcome.errorRequired';
  if (!normalizeEpgSourceUrl(url)) return 'welcome.errorUrlScheme';
  if (type === 'xtream' && (isEmpty(username) || isEmpty(password))) return 'welcome.errorXtreamCreds';
  return null;
}

/** A guide may be left out. */
export const findGuideFault = (url: string): TranslationKey | null =>
  isEmpty(url) || normalizeEpgSourceUrl(url) ? null : 'welcome.errorEpgScheme';
