import type { ProviderProfile } from '../../core/providerProfile';
import { buildLibraryKey, isLibraryKey } from '../../library/keys/libraryKey';
import type { LibraryEpisode, LibrarySeason, ScopedIdentity } from '../../library/libraryTypes';
import {
  collectEpisodeRecords,
  getEpisodeSeasonNumber,
  getRawEpisodeId,
  pickFrom,
} from './collectEpisodeRecords';
import { getEpisodeIdentity } from './episodeIdentity';
import {
  createLinkvaneEpisodeStreamResolver,
  createXtreamEpisodeStreamResolver,
  type EpisodeStreamResolver,
} from './episodeStreamResolvers';
import { pickFirstInteger, pickFirstString, textValue } from './pickFirst';
import { CONTAINER_EXTENSION_KEYS, EPISODE_NUMBER_KEYS } from './seriesInfoKeys';

export type SeriesEpisode = LibraryEpisode & ScopedIdentity;
export interface SeriesSeason extends LibrarySeason {
  episodes: SeriesEpisode[];
}

export interface SeriesItem extends ScopedIdentity {
  id: string;
}

/** The id under which the details of a series are asked for and kept. */
export function resolveSeriesInfoRequestId(item: Partial<SeriesItem>, profileId?: string): string {
  const libraryKey = textValue(item.libraryKey);
  if (libraryKey) return libraryKey;
  const id = textValue(item.id);
  if (id && isLibraryKey(id)) return id;
  const itemId = textValue(item.providerItemId);
  if (profileId && itemId) return buildLibraryKey(profileId, 'series', itemId);
  return id ?? itemId ?? '';
}

function readExtension(record: Record<string, unknown>): string | undefined {
  return pickFrom(record, CONTAINER_EXTENSION_KEYS)
    .map((value) => textValue(value)?.replace(/^\.+/, '').split(/[?#]/, 1)[0]?.trim())
    .find(Boolean);
}

/** Many servers count the episodes that they have, so that all after a missing one are called by another number. */
function readNumberInTitle(title: unknown, seasonNumber: number): number | undefined {
  const [, season, episode] = /\bS(\d{1,3})\s*E(\d{1,4})\b/i.exec(textValue(title) ?? '') ?? [];
  return Number(season) === seasonNumber ? Number(episode) : undefined;
}

/** The playable seasons of a series-info reply of any provider kind. */
export function normalizeSeriesInfoSeasons(
  reply: unknown,
  profile: ProviderProfile,
  series: SeriesItem,
  resolveStream: EpisodeStreamResolver = profile.type === 'xtream'
    ? createXtreamEpisodeStreamResolver(profile)
    : createLinkvaneEpisodeStreamResolver(),
): SeriesSeason[] {
  const taken = new Set<string>();
  const seasons = new Map<number, SeriesEpisode[]>();
  for (const [position, entry] of collectEpisodeRecords(reply).entries()) {
    const { record } = entry;
    const rawEpisodeId = getRawEpisodeId(record) ?? '';
    const identity = getEpisodeIdentity(rawEpisodeId, profile.id);
    if (!identity || taken.has(identity.libraryKey)) continue;
    taken.add(identity.libraryKey);

    const containerExtension = readExtension(record) ?? identity.extension ?? 'mp4';
    const answer = resolveStream({
      provider: profile,
      episodeRecord: record,
      rawEpisodeId,
      providerItemId: identity.itemId,
      containerExtension,
    });
    const { streamUrl = '', playbackLocator } =
      typeof answer === 'string' ? { streamUrl: answer } : (answer ?? {});
    if (!streamUrl && !playbackLocator) continue;

    const seasonNumber = getEpisodeSeasonNumber(entry);
    const episodeNumber =
      readNumberInTitle(record.title, seasonNumber) ??
      pickFirstInteger(...pickFrom(record, EPISODE_NUMBER_KEYS)) ??
      position + 1;
    const episode: SeriesEpisode = {
      id: identity.libraryKey,
      name: pickFirstString(record.title, record.name) ?? `Episode ${episodeNumber}`,
      providerId: profile.id,
      providerName: profile.name,
      providerItemId: identity.itemId,
      libraryKey: identity.libraryKey,
      streamUrl,
      episodeNumber,
      containerExtension,
      ...(playbackLocator && { playbackLocator }),
    };
    const season = seasons.get(seasonNumber);
    if (season) season.push(episode);
    else seasons.set(seasonNumber, [episode]);
  }
  const requestId = resolveSeriesInfoRequestId(series, profile.id) || series.id;
  return [...seasons]
    .sort(([a], [b]) => a - b)
    .map(([seasonNumber, episodes]) => ({
      id: `${requestId}_s${seasonNumber}`,
      name: `Season ${seasonNumber}`,
      seasonNumber,
      episodes: episodes.sort((a, b) => a.episodeNumber - b.episodeNumber),
    }));
}
