import { getAdditionalEpgUrls } from '../providerAddresses/epgSourceUrls';
import {
  normalizeMacAddress,
  normalizeStalkerEndpointUrl,
  normalizeStalkerPortalUrl,
} from '../providerAddresses/stalkerAddresses';
import { withoutTrailing } from '../providerAddresses/withoutTrailing';
import type { ProviderProfile } from '../providerProfile';

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** What cannot be normalised is compared as it was typed. */
function normalizedOr(fallback: string, normalize: () => string): string {
  try {
    return normalize();
  } catch {
    return fallback;
  }
}

/**
 * A text that differs when a profile gets its content from elsewhere; name, icon and the like never change it. It
 * holds the password in clear: compare it in memory, store at most its fingerprint.
 */
export function getProviderProfileSourceSignature(profile: ProviderProfile): string {
  const { type } = profile;
  const url = textOf(profile.url || profile.serverUrl);
  const guides = { epgUrl: textOf(profile.epgUrl), additionalEpgUrls: getAdditionalEpgUrls(profile) };
  if (type === 'xtream') {
    const login = { username: textOf(profile.username), password: textOf(profile.password) };
    return JSON.stringify({ type, url, ...login, ...guides });
  }
  if (type === 'stalker') {
    const portalEndpoint = textOf(profile.portalEndpoint);
    const mac = textOf(profile.macAddress).toUpperCase();
    return JSON.stringify({
      type,
      url: normalizedOr(withoutTrailing(url, '/'), () => normalizeStalkerPortalUrl(url)),
      portalEndpoint: normalizedOr(portalEndpoint, () => normalizeStalkerEndpointUrl(portalEndpoint)),
      mac: normalizedOr(mac, () => normalizeMacAddress(mac)),
      ...guides,
    });
  }
  return JSON.stringify({ type, url, ...guides });
}

type MaybeProfile = ProviderProfile | null | undefined;

const findProfile = (profiles: readonly ProviderProfile[], id: string) =>
  profiles.find((profile) => profile.id === id);

export function hasProviderProfileSourceChanged(before: MaybeProfile, after: ProviderProfile): boolean {
  return (
    before?.id === after.id &&
    getProviderProfileSourceSignature(before) !== getProviderProfileSourceSignature(after)
  );
}

/** Whether streams come from elsewhere now, or with another login. Guides make no difference. */
export function hasProviderStreamSourceChanged(before: MaybeProfile, after: ProviderProfile): boolean {
  const noGuides = { epgUrl: undefined, additionalEpgUrls: undefined };
  return hasProviderProfileSourceChanged(before && { ...before, ...noGuides }, { ...after, ...noGuides });
}

export function shouldReloadProviderProfileAfterEdit(
  before: MaybeProfile,
  after: ProviderProfile,
  current: MaybeProfile,
): boolean {
  return current?.id === after.id && hasProviderProfileSourceChanged(before, after);
}

/** New profiles are not listed. */
export function getProviderProfileSourceChangedIds(
  before: readonly ProviderProfile[],
  after: readonly ProviderProfile[],
): string[] {
  return after
    .filter((profile) => hasProviderProfileSourceChanged(findProfile(before, profile.id), profile))
    .map((profile) => profile.id);
}

export function isProviderProfileSourceCurrent(
  profiles: readonly ProviderProfile[],
  profileId: string,
  signature: string,
): boolean {
  const profile = findProfile(profiles, profileId);
  return profile !== undefined && getProviderProfileSourceSignature(profile) === signature;
}

/** The profile to load again, unless the current one or its source has changed since the signature was taken. */
export function getCurrentProviderProfileForReload(
  profiles: readonly ProviderProfile[],
  current: MaybeProfile,
  target: ProviderProfile,
  signature: string,
): ProviderProfile | null {
  if (current?.id !== target.id || getProviderProfileSourceSignature(current) !== signature) return null;
  if (!isProviderProfileSourceCurrent(profiles, target.id, signature)) return null;
  return findProfile(profiles, target.id) ?? null;
}
