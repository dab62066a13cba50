import { fingerprint } from '../../core/fingerprint';
import type { LibraryKind } from '../libraryTypes';
import { signatureText } from './signatureText';
import { canonicalizeM3USeriesLocator, canonicalizeM3UStreamUrl } from './streamLocator';

/** What a playlist entry is known by. Episodes are "series" entries with numbers. */
export interface M3UItemSource {
  url: string;
  name: string;
  mediaType: LibraryKind;
  tvgId?: string;
  group?: string;
  groupId?: string;
  seasonNumber?: number;
  episodeNumber?: number;
}

export function getM3UItemMetadataSignature(entry: M3UItemSource): string {
  const { mediaType, seasonNumber, episodeNumber } = entry;
  const guideId = mediaType === 'movie' ? '' : signatureText(entry.tvgId);
  const fields: (string | number)[] = [
    mediaType,
    guideId || signatureText(entry.name),
    signatureText(entry.groupId) || signatureText(entry.group),
  ];
  if (mediaType === 'series' && (seasonNumber ?? episodeNumber) != null) {
    fields.push(seasonNumber ?? '', episodeNumber ?? '');
  }
  return fields.join('|');
}

/**
 * Playlists carry no lasting ids, so an item is known by its address without tokens and logins and by its
 * naming. One id per entry, in order.
 */
export function resolveM3UItemIdentities(entries: readonly M3UItemSource[]): string[] {
  return entries.map((entry) => {
    const locator = fingerprint(canonicalizeM3UStreamUrl(entry.url));
    const signature = fingerprint(getM3UItemMetadataSignature(entry));
    // Put together by `join`, the text holds on to none of its parts: imports keep half a million of them.
    return ['m3u:', locator, '~', signature].join('');
  });
}

/** The ids of the series that the entries' episodes belong to. */
export function resolveM3USeriesItemIdentities(entries: readonly M3UItemSource[]): string[] {
  return resolveM3UItemIdentities(
    entries.map((entry) => ({ ...entry, url: canonicalizeM3USeriesLocator(entry.url) })),
  );
}
