import type { ProviderProfile } from '../../core/providerProfile';
import { isJsonObject, type JsonObject } from '../jsonObject';
import type { EpisodeStreamResolver } from './episodeStreamResolvers';
import { normalizeSeriesInfoSeasons, type SeriesItem, type SeriesSeason } from './normalizeSeriesInfoSeasons';
import { normalizeYoutubeTrailerUrl } from './normalizeYoutubeTrailerUrl';
import { hasExplicitEmptySeriesInfo } from './seriesSeasonCount';

const SOURCES = ['embedded-m3u', 'm3u-plus', 'xtream-api', 'linkvane-api', 'stalker-api'] as const;
export type SeriesDetailsSource = (typeof SOURCES)[number];

export interface SeriesMetadata {
  name: string;
  /** `null` when the provider was asked and names none. */
  trailerUrl?: string | null;
  description?: string;
  cover?: string;
  rating?: string | number;
  status?: string;
}

export interface SeriesDetails {
  seriesMetadata: SeriesMetadata;
  seasons: SeriesSeason[];
  source: SeriesDetailsSource;
  /** "empty" means that the provider said so; "partial" that it said nothing of seasons. */
  completeness: 'full' | 'partial' | 'empty';
  fetchedAt: number;
  stale: boolean;
}

/** The series as the library knows it. */
export interface LibrarySeriesItem extends SeriesItem {
  name: string;
  description?: string;
  cover?: string;
  rating?: string | number;
}

const filledText = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;
const firstText = (...values: unknown[]) => values.map(filledText).find(Boolean);
const isContainer = (value: unknown) => typeof value === 'object' && value !== null;

function hasUsableSeriesInfo(reply: JsonObject): boolean {
  const nested = [reply.data, reply.series_data, reply.result].filter(isJsonObject);
  const places = [
    [reply, 'episodes'],
    [reply, 'seasons'],
    ...nested.map((object) => [object, 'episodes'] as const),
  ] as const;
  const stated = places.filter(([object, name]) => Object.hasOwn(object, name));
  // A list that is present with another value is the server's way to say that something went wrong.
  if (stated.some(([object, name]) => !isContainer(object[name]))) return false;
  if (stated.length > 0) return true;
  const { info } = reply;
  if (!isJsonObject(info)) return false;
  return Boolean(firstText(info.name, info.title, info.plot, info.description, info.cover, info.movie_image));
}

function readRating(...values: unknown[]): string | number | undefined {
  return values
    .map((value) => (typeof value === 'number' && Number.isFinite(value) ? value : filledText(value)))
    .find((value) => value !== undefined);
}

export function normalizeSeriesDetails({
  payload,
  provider,
  series,
  source,
  fetchedAt,
  episodeStreamResolver,
}: {
  /** The provider's reply. */
  payload: unknown;
  provider: ProviderProfile;
  series: LibrarySeriesItem;
  source: SeriesDetailsSource;
  fetchedAt: number;
  episodeStreamResolver?: EpisodeStreamResolver;
}): SeriesDetails | null {
  if (!isJsonObject(payload) || !hasUsableSeriesInfo(payload)) return null;
  const seasons = normalizeSeriesInfoSeasons(payload, provider, series, episodeStreamResolver);
  const info = isJsonObject(payload.info) ? payload.info : payload;
  return {
    seriesMetadata: {
      name: firstText(info.name, info.title) ?? series.name,
      trailerUrl: normalizeYoutubeTrailerUrl(info.youtube_trailer) ?? null,
      description: firstText(info.plot, info.description) ?? series.description,
      cover: firstText(info.cover, info.movie_image) ?? series.cover,
      rating: readRating(info.rating, info.rating_5based) ?? series.rating,
      status: filledText(info.status),
    },
    seasons,
    source,
    completeness: seasons.length > 0 ? 'full' : hasExplicitEmptySeriesInfo(payload) ? 'empty' : 'partial',
    fetchedAt,
    stale: false,
  };
}

function isEpisode(value: unknown): boolean {
  if (!isJsonObject(value) || !firstText(value.id) || !firstText(value.name)) return false;
  if (!Number.isFinite(value.episodeNumber)) return false;
  const locator = value.playbackLocator;
  const hasLocator =
    isJsonObject(locator) &&
    locator.source === 'stalker-api' &&
    ['live', 'vod', 'series'].includes(locator.section as string) &&
    Boolean(filledText(locator.remoteId));
  return Boolean(filledText(value.streamUrl)) || hasLocator;
}

function isSeason(value: unknown): boolean {
  return (
    isJsonObject(value) &&
    Boolean(filledText(value.id) && filledText(value.name)) &&
    Number.isFinite(value.seasonNumber) &&
    Array.isArray(value.episodes) &&
    value.episodes.every(isEpisode)
  );
}

/** Whether a value that was stored or fetched can be shown. */
export function isSeriesDetails(value: unknown): value is SeriesDetails {
  if (!isJsonObject(value) || !isJsonObject(value.seriesMetadata)) return false;
  const { seriesMetadata, seasons, completeness } = value;
  if (!filledText(seriesMetadata.name) || !Array.isArray(seasons) || !seasons.every(isSeason)) return false;
  const isComplete =
    completeness === 'partial' ||
    (completeness === 'full' && seasons.length > 0) ||
    (completeness === 'empty' && seasons.length === 0);
  return (
    isComplete &&
    SOURCES.includes(value.source as SeriesDetailsSource) &&
    Number.isFinite(value.fetchedAt) &&
    typeof value.stale === 'boolean'
  );
}
