import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import type { ProviderProfile } from '../../core/providerProfile';
import { getRawProviderItemId } from '../keys/itemIdentity';
import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import type {
  LibraryChannel,
  LibraryKind,
  LibraryMovie,
  LibrarySeries,
  ScopedIdentity,
} from '../libraryTypes';

export type LibraryItem = LibraryChannel | LibraryMovie | LibrarySeries;
export type Scoped<T> = T & Required<ScopedIdentity>;
export type ProfileIdentity = Pick<ProviderProfile, 'id' | 'name'>;

/**
 * Results by profile id and name, then by input. Views skip work by comparing items by identity, so the same
 * input must give the same result for as long as it lives.
 */
const scopedByProfile = new Map<string, WeakMap<object, object>>();

function remembered<R extends object>(input: object, profile: ProfileIdentity, scope: () => R): R {
  const profileKey = `${profile.id}\0${profile.name}`;
  let results = scopedByProfile.get(profileKey);
  if (!results) {
    results = new WeakMap();
    scopedByProfile.set(profileKey, results);
  }
  let result = results.get(input) as R | undefined;
  if (!result) {
    result = scope();
    results.set(input, result);
  }
  return result;
}

/** An item carries no kind of its own: its shape tells. */
function kindOf(item: LibraryItem): LibraryKind {
  if ('url' in item) return 'live';
  return 'seasons' in item ? 'series' : 'movie';
}

function scopeEpgKey(profileId: string, value: string | undefined): string | undefined {
  if (!value) return undefined;
  const parts = parseLibraryKey(value);
  if (parts?.providerId === profileId && parts.kind === 'live') return value;
  return buildLibraryKey(profileId, 'live', parts?.itemId ?? value);
}

function scopeEpgKeys(profileId: string, { tvgId, epgChannelId }: LibraryChannel, rawId: string) {
  return {
    tvgId: scopeEpgKey(profileId, tvgId),
    epgChannelId: scopeEpgKey(profileId, epgChannelId || tvgId || rawId),
  };
}

function hasFields(item: LibraryItem, fields: Partial<LibraryItem>): boolean {
  return (Object.keys(fields) as (keyof LibraryItem)[]).every((field) => item[field] === fields[field]);
}

function scopeItem(item: LibraryItem, profile: ProfileIdentity): LibraryItem {
  const kind = kindOf(item);
  const rawId = getRawProviderItemId(item);
  const libraryKey = buildLibraryKey(profile.id, kind, rawId);
  const fields = {
    id: libraryKey,
    libraryKey,
    providerId: profile.id,
    providerName: profile.name,
    providerItemId: rawId,
    name: normalizeDisplayText(item.name),
    group: normalizeDisplayText(item.group),
  };
  const fieldsOfKind =
    kind === 'live'
      ? scopeEpgKeys(profile.id, item as LibraryChannel, rawId)
      : { description: normalizeDisplayText((item as LibraryMovie).description) };
  if (hasFields(item, fields) && hasFields(item, fieldsOfKind)) return item;
  // Many times faster than a spread, which grows the copy field by field.
  return Object.assign({}, item, fields, fieldsOfKind);
}

/** The item as part of the whole library: known by its library key, with guide keys of its own profile. */
export function scopeProviderLibraryItem<T extends LibraryItem>(
  item: T,
  profile: ProfileIdentity,
): Scoped<T> {
  return remembered(item, profile, () => scopeItem(item, profile) as Scoped<T>);
}

export function scopeProviderLibraryItems<T extends LibraryItem>(
  items: T[],
  profile: ProfileIdentity,
): Scoped<T>[] {
  return remembered(items, profile, () => {
    const scoped = items.map((item) => scopeProviderLibraryItem(item, profile));
    return scoped.every((item, index) => item === items[index]) ? (items as Scoped<T>[]) : scoped;
  });
}
