import type { ProviderProfile } from '../providerProfile';
import { withoutTrailing } from './withoutTrailing';

/** Gives the trimmed address, or nothing when it is not one of the web. */
export function normalizeEpgSourceUrl(value: unknown): string | undefined {
  const url = typeof value === 'string' ? value.trim() : '';
  return /^https?:\/\//i.test(url) ? url : undefined;
}

/** Keeps web addresses, each once whatever its letter case. */
export function normalizeAdditionalEpgUrls(list: unknown): string[] {
  if (!Array.isArray(list)) return [];
  const byLowerCase = new Map<string, string>();
  for (const value of list) {
    const url = normalizeEpgSourceUrl(value);
    if (url && !byLowerCase.has(url.toLowerCase())) byLowerCase.set(url.toLowerCase(), url);
  }
  return [...byLowerCase.values()];
}

export function getAdditionalEpgUrls(profile: ProviderProfile): string[] {
  return normalizeAdditionalEpgUrls(profile.additionalEpgUrls);
}

// A broken half of a character pair would make the encoding throw.
const encodeLogin = (text = '') => encodeURIComponent(text.replace(/\p{Surrogate}/gu, '\uFFFD'));

/** The guide that an Xtream server offers for the account. */
export function buildXtreamXmltvUrl(profile: ProviderProfile): string | undefined {
  const { type, username, password } = profile;
  const server = withoutTrailing((profile.url || profile.serverUrl || '').trim(), '/');
  if (type !== 'xtream' || !server || !username) return undefined;
  return normalizeEpgSourceUrl(
    `${server}/xmltv.php?username=${encodeLogin(username)}&password=${encodeLogin(password)}`,
  );
}

export function getProviderPrimaryEpgUrl(profile: ProviderProfile): string | undefined {
  return normalizeEpgSourceUrl(profile.epgUrl) ?? buildXtreamXmltvUrl(profile);
}

export function getConfiguredEpgSourceCount(profile: ProviderProfile, globalUrls: unknown = []): number {
  const additional = normalizeAdditionalEpgUrls([
    ...getAdditionalEpgUrls(profile),
    ...normalizeAdditionalEpgUrls(globalUrls),
  ]);
  // Share links and portals bring a guide of their own.
  const hasPrimary =
    profile.type === 'linkvane' || profile.type === 'stalker' || getProviderPrimaryEpgUrl(profile);
  return additional.length + (hasPrimary ? 1 : 0);
}

export function withPrimaryEpgUrl(profile: ProviderProfile, url: unknown): ProviderProfile {
  const { epgUrl: _, ...rest } = profile;
  const epgUrl = normalizeEpgSourceUrl(url);
  return epgUrl ? { ...rest, epgUrl } : rest;
}

export function withAdditionalEpgUrls(profile: ProviderProfile, urls: unknown): ProviderProfile {
  const { additionalEpgUrls: _, ...rest } = profile;
  const additionalEpgUrls = normalizeAdditionalEpgUrls(urls);
  return additionalEpgUrls.length > 0 ? { ...rest, additionalEpgUrls } : rest;
}
