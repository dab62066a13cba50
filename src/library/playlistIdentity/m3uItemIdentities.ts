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

/** An episode is named by its place in the series. */
export const sourceOfEpisode = (
  series: M3UItemSource,
  seasonNumber: number,
  episodeNumber: number,
): M3UItemSource => ({
  ...series,
  name: `${series.name} S${seasonNumber}E${episodeNumber}`,
  seasonNumber,
  episodeNumber,
});

/** What a playlist item is known by. */
export interface M3UIdentity {
  /** The canonical stream address; empty for a series as such. */
  locator: string;
  metadataSignature: string;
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
 * naming.
 */
export function resolveM3UItemIdentity(entry: M3UItemSource): M3UIdentity & { id: string } {
  const locator = canonicalizeM3UStreamUrl(entry.url);
  const metadataSignature = getM3UItemMetadataSignature(entry);
  // Put together by `join`, the text holds on to none of its parts: imports keep half a million of them.
  const id = ['m3u:', fingerprint(locator), '~', fingerprint(metadataSignature)].join('');
  return { id, locator, metadataSignature };
}

/** The series that the entry's episode belongs to. */
export const resolveM3USeriesItemIdentity = (entry: M3UItemSource) =>
  resolveM3UItemIdentity({ ...entry, url: canonicalizeM3USeriesLocator(entry.url) });
