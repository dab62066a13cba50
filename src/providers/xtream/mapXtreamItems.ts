import type { LibraryChannel, LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import { isJsonObject, type JsonObject } from '../jsonObject';
import { resolveSeriesSeasonCount } from '../series/seriesSeasonCount';
import { normalizeXtreamImageUrl } from './normalizeXtreamImageUrl';
import type { XtreamCategoryMap } from './xtreamCategories';

type ItemKind = 'live' | 'movie' | 'series';

const ID_MEMBERS: Record<ItemKind, readonly string[]> = {
  live: ['stream_id', 'id'],
  movie: ['stream_id', 'id'],
  series: ['series_id', 'id'],
};
const GROUP_NAMES: Record<ItemKind, string> = { live: 'Live-TV', movie: 'VOD', series: 'Series' };
const RADIO = 'radio_streams';
/** Many servers list no categories of radio, so that all stations have this one. */
const RADIO_CATEGORY = { categoryId: 'radio', group: 'Radio', isAdult: false };
/** What servers call the kinds of their channels. Any other word is how the address of a channel ends. */
const CHANNEL_KINDS = new Set<unknown>(['live', 'created_live', RADIO]);
const MOVIE_PICTURES = ['stream_icon', 'cover', 'movie_image', 'poster', 'poster_path'];
const SERIES_PICTURES = ['cover', 'cover_big', 'stream_icon', 'poster', 'poster_path'];

function requireXtreamRemoteId(raw: unknown, kind: ItemKind): string {
  if (isJsonObject(raw)) {
    for (const member of ID_MEMBERS[kind]) {
      const value = raw[member];
      const id = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
      if (id) return id;
    }
  }
  throw new Error(`Xtream ${kind} item has no stable remote ID`);
}

function readCategory(raw: JsonObject, kind: ItemKind, categories: XtreamCategoryMap) {
  const categoryId = String(raw.category_id);
  const category = categories.get(categoryId);
  if (!category && raw.stream_type === RADIO) return RADIO_CATEGORY;
  return {
    categoryId,
    group: category ? category.name : GROUP_NAMES[kind],
    isAdult: category?.isAdult ?? false,
  };
}

function firstPicture(raw: JsonObject, members: readonly string[], serverUrl: string): string | undefined {
  for (const member of members) {
    const address = normalizeXtreamImageUrl(raw[member], serverUrl);
    if (address) return address;
  }
  return undefined;
}

const texts = (raw: JsonObject) => ({
  description: (raw.plot || raw.description || raw.overview || '') as string,
  rating: raw.rating as string | undefined,
  voteAverage: raw.vote_average as string | undefined,
  rating5Based: raw.rating_5based as string | undefined,
});

const toNumber = (value: unknown) => (value === undefined ? undefined : Number(value));

export function mapXtreamChannel(
  raw: unknown,
  providerOrder: number,
  options: {
    categoryMap: XtreamCategoryMap;
    liveExtension: string;
    liveStreamUrlPrefix: string;
    timeZone: LibraryChannel['catchupTimeZone'];
  },
): LibraryChannel {
  const id = requireXtreamRemoteId(raw, 'live');
  const record = raw as JsonObject;
  const type = record.stream_type;
  const containerExtension = (type && !CHANNEL_KINDS.has(type) ? type : options.liveExtension) as string;
  const guideId = (record.epg_channel_id || undefined) as string | undefined;
  return {
    id,
    providerOrder,
    name: record.name as string,
    url: `${options.liveStreamUrlPrefix}${id}.${containerExtension || ''}`,
    logo: (record.stream_icon || undefined) as string | undefined,
    ...readCategory(record, 'live', options.categoryMap),
    tvgId: guideId,
    epgChannelId: guideId,
    streamId: (record.stream_id ?? id) as string | number,
    containerExtension,
    tvArchive: toNumber(record.tv_archive),
    tvArchiveDuration: toNumber(record.tv_archive_duration),
    ...(Number(record.tv_archive) > 0 && { catchupTimeZone: options.timeZone }),
  };
}

export function mapXtreamMovie(
  raw: unknown,
  providerOrder: number,
  options: { categoryMap: XtreamCategoryMap; cleanServerUrl: string; movieStreamUrlPrefix: string },
): LibraryMovie {
  const id = requireXtreamRemoteId(raw, 'movie');
  const record = raw as JsonObject;
  const containerExtension = record.container_extension as string | undefined;
  return {
    id,
    providerOrder,
    name: record.name as string,
    streamUrl: `${options.movieStreamUrlPrefix}${id}.${containerExtension || ''}`,
    cover: firstPicture(record, MOVIE_PICTURES, options.cleanServerUrl),
    ...texts(record),
    ...readCategory(record, 'movie', options.categoryMap),
    containerExtension,
  };
}

/** Seasons and episodes come later, with the details of the series. */
export function mapXtreamSeries(
  raw: unknown,
  providerOrder: number,
  options: { categoryMap: XtreamCategoryMap; cleanServerUrl: string },
): LibrarySeries {
  const id = requireXtreamRemoteId(raw, 'series');
  const record = raw as JsonObject;
  return {
    id,
    providerOrder,
    name: record.name as string,
    cover: firstPicture(record, SERIES_PICTURES, options.cleanServerUrl),
    ...texts(record),
    ...readCategory(record, 'series', options.categoryMap),
    seasons: [],
    seasonCount: resolveSeriesSeasonCount(record),
  };
}
