/*
 * Checks one provider profile from the first plain backup form and rebuilds it from known members,
 * so that unknown ones are not carried along. General members are checked first, then those that
 * depend on the provider type. A profile that fails a required check yields undefined as a whole,
 * while an unusable icon, providerInfo or updatedAt is merely left out.
 */
import type { ProviderProfile } from '../../../core/providerProfile';
import { isDateText, isFilledText, isHttpAddress, isRecord, isText, type JsonRecord } from '../jsonChecks';
import { isSyncPriority } from '../syncedProfile';

const isAddress = (value: unknown): value is string => isFilledText(value) && isHttpAddress(value);
const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** A complete profile of the first plain form; without a password it asks for the login. */
export function normalizeLegacyProfile(value: unknown): ProviderProfile | undefined {
  if (!isRecord(value) || !isFilledText(value.id) || !isFilledText(value.name) || !isAddress(value.url)) {
    return undefined;
  }
  const { additionalEpgUrls, portalEndpoint, epgUrl, icon, providerInfo, updatedAt } = value;
  // Only undefined counts as absent here, so null rejects the profile, while an empty list passes
  // and is kept.
  const hasGuides = additionalEpgUrls !== undefined;
  if (hasGuides && !(Array.isArray(additionalEpgUrls) && additionalEpgUrls.every(isAddress)))
    return undefined;
  if (isGiven(portalEndpoint) && !isAddress(portalEndpoint)) return undefined;
  if (isGiven(epgUrl) && !isAddress(epgUrl)) return undefined;
  const ofKind = membersOfKind(value);
  return (
    ofKind && {
      id: value.id,
      name: value.name,
      url: value.url,
      ...(hasGuides && { additionalEpgUrls }),
      ...(isAddress(portalEndpoint) && { portalEndpoint }),
      ...(isAddress(epgUrl) && { epgUrl }),
      ...(isText(icon) && { icon }),
      ...(isRecord(providerInfo) && { providerInfo }),
      ...(isDateText(updatedAt) && { updatedAt }),
      ...ofKind,
    }
  );
}

function membersOfKind({
  type,
  username,
  password,
  syncPriority,
}: JsonRecord): Omit<ProviderProfile, 'id' | 'name'> | undefined {
  switch (type) {
    case 'm3u':
    case 'linkvane':
      return { type };
    case 'stalker':
      // No login member is taken over for this type, so it has to be asked for in every case.
      return { type, credentialsRequired: true };
    case 'xtream': {
      if (!isFilledText(username)) return undefined;
      // A blank password such as " " counts as missing and is not copied. A missing user name, in
      // contrast, rejects the profile.
      const login = isFilledText(password)
        ? { password, credentialsRequired: false }
        : { credentialsRequired: true };
      return { type, username, ...login, ...(isSyncPriority(syncPriority) && { syncPriority }) };
    }
    default:
      return undefined;
  }
}
