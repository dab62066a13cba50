import { normalizeStalkerCategoryId } from '../../core/providerAddresses/stalkerIds';
import type {
  LibraryChannel,
  LibraryMovie,
  LibrarySeries,
  ProviderPlaybackLocator,
} from '../../library/libraryTypes';
import type { JsonObject } from '../jsonObject';
import { textValue } from '../series/pickFirst';
import type { CollectedItem } from './collectStalkerSection';
import { playbackCommandOf } from './playbackLink';
import { isOne, type StalkerCategory } from './stalkerCategories';

const CATEGORY_FIELDS = ['category_id', 'categoryId', 'genre_id', 'tv_genre_id', 'cat_id'];

/** The first field that is there counts, even when it is empty. */
const firstPresent = (item: JsonObject, fields: readonly string[]) =>
  fields.map((field) => item[field]).find((value) => value !== undefined && value !== null);

/** The category that an item names. */
export const categoryIdOf = (item: JsonObject) =>
  normalizeStalkerCategoryId(firstPresent(item, CATEGORY_FIELDS));

/** Portals write "N/A" for what they do not know. */
function firstText(item: JsonObject, ...fields: string[]): string | undefined {
  const text = textValue(firstPresent(item, fields));
  return text === 'N/A' ? undefined : text;
}

const ADULT_FIELDS = ['adult', 'is_adult', 'censored'];

/** Where an item was listed. */
export interface ItemPlace {
  category: StalkerCategory;
  providerOrder: number;
  /** Of the portal. */
  endpoint?: string;
}

function commonFields(item: CollectedItem, { category, providerOrder }: ItemPlace) {
  return {
    id: item.remoteId,
    providerOrder,
    group: category.name,
    categoryId: categoryIdOf(item) ?? category.id,
    isAdult: category.isAdult || ADULT_FIELDS.some((field) => isOne(item[field])),
  };
}

/** Some portals give no more than the path, perhaps behind the number of their server, and of a logo its file alone. */
function pictureOf(item: JsonObject, { endpoint }: ItemPlace): string | undefined {
  const given = firstText(item, 'logo', 'cover', 'poster', 'movie_image', 'screenshot_uri');
  const address = given?.replace(/^s:\d+:(?=\/)/, '');
  if (!address || !endpoint) return address;
  if (address.startsWith('/')) return URL.parse(address, endpoint)?.href;
  const isFile = /^[^/]+\.\w+$/.test(address);
  return isFile ? URL.parse(`../misc/logos/320/${address}`, endpoint)?.href : address;
}

const titleFields = (item: CollectedItem, place: ItemPlace) => ({
  name: firstText(item, 'name', 'title') ?? item.remoteId,
  cover: pictureOf(item, place),
  description: firstText(item, 'description', 'plot'),
  rating: firstText(item, 'rating'),
});

function locatorOf(
  section: 'live' | 'vod',
  item: CollectedItem,
  categoryId: string,
): ProviderPlaybackLocator {
  const command = playbackCommandOf(item);
  return {
    source: 'stalker-api',
    section,
    remoteId: item.remoteId,
    categoryId,
    ...(command && { command }),
  };
}

export type MapStalkerItem<T> = (item: CollectedItem, place: ItemPlace) => T;

export const mapStalkerChannel: MapStalkerItem<LibraryChannel> = (item, place) => {
  const common = commonFields(item, place);
  const guideId = firstText(item, 'xmltv_id', 'epg_channel_id', 'epg_channel');
  return {
    ...common,
    name: firstText(item, 'name', 'title', 'tv_genre') ?? item.remoteId,
    url: '',
    logo: pictureOf(item, place),
    tvgId: guideId,
    epgChannelId: guideId,
    streamId: firstText(item, 'stream_id') ?? item.remoteId,
    playbackLocator: locatorOf('live', item, common.categoryId),
  };
};

export const mapStalkerMovie: MapStalkerItem<LibraryMovie> = (item, place) => {
  const common = commonFields(item, place);
  return {
    ...common,
    ...titleFields(item, place),
    streamUrl: '',
    containerExtension: firstText(item, 'container_extension', 'containerExtension'),
    playbackLocator: locatorOf('vod', item, common.categoryId),
  };
};

/** Seasons and episodes come later, with the details of the series. */
export const mapStalkerSeries: MapStalkerItem<LibrarySeries> = (item, place) => {
  const seasonCount = Number(item.season_count);
  return {
    ...commonFields(item, place),
    ...titleFields(item, place),
    seasonCount: Number.isFinite(seasonCount) ? seasonCount : undefined,
    seasons: [],
  };
};
