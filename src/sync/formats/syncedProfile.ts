import type { ProviderProfile } from '../../core/providerProfile';
import {
  hasOnly,
  isDateText,
  isFilledText,
  isHttpAddress,
  isRecord,
  isText,
  type JsonRecord,
} from './jsonChecks';
import type { ValidationMode } from './tombstones';

/** Identities of Stalker devices and signatures may come along; they never leave the device. */
const ACCEPTED = [
  'id',
  'name',
  'type',
  'url',
  'portalEndpoint',
  'macAddress',
  'deviceId',
  'deviceId2',
  'serialNumber',
  'credentialSourceSignature',
  'sourceSignature',
  'username',
  'password',
  'epgUrl',
  'additionalEpgUrls',
  'icon',
  'providerInfo',
  'syncPriority',
  'credentialsRequired',
  'updatedAt',
];
const SYNC_PRIORITIES = ['normal', 'live', 'vod', 'series'] as const;
type SyncPriority = (typeof SYNC_PRIORITIES)[number];

export const isSyncPriority = (value: unknown): value is SyncPriority =>
  SYNC_PRIORITIES.includes(value as SyncPriority);

/** The address without the blanks around it. */
export function normalizeHttpUrl(value: unknown, label: string): string {
  if (!isFilledText(value)) throw new Error(`Incomplete provider record: ${label}`);
  const address = value.trim();
  if (!isHttpAddress(address)) throw new Error(`Invalid provider record: ${label}`);
  return address;
}

export const normalizeGuideUrl = (value: unknown): string => normalizeHttpUrl(value, 'additional EPG URL');

const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** The profile as it travels. Members stand in one order, since the written text is compared with what is read back. */
export function normalizeSyncedProfile(value: unknown, mode: ValidationMode): ProviderProfile {
  if (
    !isRecord(value) ||
    (mode === 'strict' && !hasOnly(value, ACCEPTED)) ||
    !isFilledText(value.id) ||
    !isFilledText(value.name)
  ) {
    throw new Error('Incomplete provider record');
  }
  const profile: Partial<ProviderProfile> = {
    id: value.id.trim(),
    name: value.name.trim(),
    url: normalizeHttpUrl(value.url, 'URL'),
  };
  if (isGiven(value.portalEndpoint)) {
    profile.portalEndpoint = normalizeHttpUrl(value.portalEndpoint, 'portal endpoint');
  }
  if (isGiven(value.epgUrl)) profile.epgUrl = normalizeHttpUrl(value.epgUrl, 'primary EPG URL');
  const { additionalEpgUrls } = value;
  if (additionalEpgUrls !== undefined && additionalEpgUrls !== null) {
    if (!Array.isArray(additionalEpgUrls)) {
      throw new Error('Invalid provider record: additional EPG URLs');
    }
    profile.additionalEpgUrls = additionalEpgUrls.map(normalizeGuideUrl);
  }
  if (isText(value.icon)) profile.icon = value.icon;
  if (isRecord(value.providerInfo)) profile.providerInfo = value.providerInfo;
  if (isDateText(value.updatedAt)) profile.updatedAt = value.updatedAt;
  return { ...profile, ...membersOfKind(value) } as ProviderProfile;
}

function membersOfKind({ type, username, password, syncPriority }: JsonRecord): Partial<ProviderProfile> {
  switch (type) {
    case 'm3u':
    case 'linkvane':
      return { type };
    case 'stalker':
      // The receiving device has an identity of its own, or asks for one.
      return { type, credentialsRequired: true };
    case 'xtream':
      if (!isFilledText(username) || !isFilledText(password)) {
        throw new Error('Incomplete Xtream provider record');
      }
      return { type, username, password, ...(isSyncPriority(syncPriority) && { syncPriority }) };
    default:
      throw new Error('Unsupported provider type');
  }
}
