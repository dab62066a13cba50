/*
 * Turns the text of an older backup file into one of two results. Schema version 1 yields whole
 * profiles inside a source that is ready to merge, and it borrows the strict check that
 * present-day sources go through. The other way yields version 2 descriptors, which carry a server
 * origin where a profile would have its address and login. That way first drops what does not fit
 * and then compares list lengths, so a dropped entry still fails the file. Failures on both ways
 * leave through one catch with one message.
 */
import { normalizeLibraryCustomizationState } from '../../../library/customization/normalizeLibraryCustomizationState';
import { isDateText, isFilledText, isRecord, isText, type JsonRecord } from '../jsonChecks';
import type { ProviderSyncSource } from '../ProviderSyncSource';
import { normalizeProviderSyncSource } from '../providerSyncSnapshot';
import { isSyncPriority } from '../syncedProfile';
import type {
  LegacyProviderSyncPayload,
  ProviderSyncPayload,
  ProviderSyncProfileDescriptor,
} from './LegacyProviderSyncPayload';
import { normalizeProviderSyncFavorites, normalizeProviderSyncRecentlyWatched } from './legacyEntries';
import { normalizeLegacyProfile } from './legacyProfile';
import { sanitizeProviderSyncAssetUrl, sanitizeProviderSyncOrigin } from './sanitizeAddresses';

/** Stands for a missing password while the rest is checked; it never leaves the check. */
const PLACEHOLDER_PASSWORD = 'missing';

const invalid = (cause?: unknown) => new Error('Invalid legacy provider sync payload', { cause });

/** One bad record rejects the whole file. */
export function parseLegacyProviderSyncPayload(
  text: string,
  schemaVersion: number,
): LegacyProviderSyncPayload {
  // The errors thrown inside this block land in the catch too, so a caller meets a single message
  // and finds the first reason under cause.
  try {
    const file: unknown = JSON.parse(text);
    if (!isRecord(file)) throw invalid();
    // The number passed in only picks the way; each parser then checks the version that the file
    // itself states, so 1 for a file that says 2 is refused.
    return schemaVersion === 1 ? parseComplete(file) : parseDescriptors(file);
  } catch (cause) {
    throw invalid(cause);
  }
}

function parseComplete(file: JsonRecord): LegacyProviderSyncPayload {
  const { exportedAt, profiles: listed, providerUserAgent, libraryCustomization } = file;
  // An absent list counts as empty here, whereas version 2 insists on both lists.
  const { favorites = [], recentlyWatched = [] } = file;
  if (
    file.schemaVersion !== 1 ||
    !isDateText(exportedAt) ||
    !Array.isArray(listed) ||
    !isRecord(libraryCustomization)
  ) {
    throw invalid();
  }
  const profiles = listed.map((entry) => {
    const profile = normalizeLegacyProfile(entry);
    if (!profile) throw invalid();
    return profile;
  });
  // The strict check refuses an Xtream login without a password, but such a profile may still be
  // imported, so a placeholder carries it through. The cast is needed because favorites and
  // recentlyWatched are still unchecked values.
  const checked = normalizeProviderSyncSource({
    profiles: profiles.map((profile) =>
      profile.type === 'xtream' && !profile.password
        ? { ...profile, password: PLACEHOLDER_PASSWORD }
        : profile,
    ),
    currentProviderId: null,
    providerUserAgent: isText(providerUserAgent) ? providerUserAgent : '',
    libraryCustomization: normalizeLibraryCustomizationState(libraryCustomization),
    favorites,
    recentlyWatched,
  } as ProviderSyncSource);
  return {
    profileFormat: 'complete',
    schemaVersion: 1,
    importMode: 'merge',
    hasProviderUserAgent: isText(providerUserAgent),
    source: {
      ...checked,
      // The check trims ids: by place, each profile finds itself, and none keeps the password that stood in.
      profiles: checked.profiles.map(({ id }, index) => ({ ...profiles[index], id }) as (typeof profiles)[0]),
    },
  };
}

function parseDescriptors(file: JsonRecord): LegacyProviderSyncPayload {
  const payload = parseProviderSyncPayload(file);
  // Three profiles of which two share an id come back as two, and 2 !== 3 rejects the file. A list
  // that is missing fails as well, though the parser would have made it empty.
  const isWhole = (['profiles', 'favorites', 'recentlyWatched'] as const).every((name) => {
    const given = file[name];
    return Array.isArray(given) && given.length === payload[name].length;
  });
  if (!isWhole || !isRecord(file.libraryCustomization)) throw invalid();
  return { profileFormat: 'descriptor', schemaVersion: 2, payload };
}

/** Leaves out whatever does not fit; the caller compares the numbers. */
function parseProviderSyncPayload(file: JsonRecord): ProviderSyncPayload {
  if (file.schemaVersion !== 2 || !isFilledText(file.exportedAt) || !isDateText(file.exportedAt)) {
    throw invalid();
  }
  return {
    schemaVersion: 2,
    exportedAt: file.exportedAt,
    profiles: normalizeProviderSyncProfiles(file.profiles),
    libraryCustomization: normalizeLibraryCustomizationState(file.libraryCustomization),
    favorites: normalizeProviderSyncFavorites(file.favorites),
    recentlyWatched: normalizeProviderSyncRecentlyWatched(file.recentlyWatched),
  };
}

function normalizeProviderSyncProfiles(value: unknown): ProviderSyncProfileDescriptor[] {
  const byId = new Map<string, ProviderSyncProfileDescriptor>();
  for (const entry of Array.isArray(value) ? value : []) {
    const descriptor = normalizeProfileDescriptor(entry);
    // The first descriptor of an id wins; the later one shortens the list, which the caller
    // notices.
    if (descriptor && !byId.has(descriptor.id)) byId.set(descriptor.id, descriptor);
  }
  return [...byId.values()];
}

function normalizeProfileDescriptor(value: unknown): ProviderSyncProfileDescriptor | undefined {
  if (!isRecord(value) || !isFilledText(value.id) || !isFilledText(value.name)) return undefined;
  const { id, name, type, syncPriority } = value;
  if (type !== 'xtream' && type !== 'm3u' && type !== 'linkvane' && type !== 'stalker') return undefined;
  const serverOrigin = sanitizeProviderSyncOrigin(value.serverOrigin, type === 'stalker');
  if (!serverOrigin) return undefined;
  // An icon that does not pass is merely left out, unlike a missing origin, which costs the whole
  // descriptor.
  const icon = sanitizeProviderSyncAssetUrl(value.icon);
  return {
    id,
    name,
    serverOrigin,
    ...(icon && { icon }),
    type,
    ...(type === 'xtream' && isSyncPriority(syncPriority) && { syncPriority }),
  };
}
