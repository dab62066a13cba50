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
import { isOne, type StalkerCategory } from './stalkerCategories';

const CATEGORY_FIELDS = ['category_id', 'categoryId', 'genre_id', 'tv_genre_id', 'cat_id'];

/** The first field that is there counts, even when it is empty. */
const firstPresent = (item: JsonObject, fields: readonly string[]) =>
  fields.map((field) => item[field]).find((value) => value !== undefined && value !== null);
const firstText = (item: JsonObject, ...fields: string[]) => textValue(firstPresent(item, fields));

const ADULT_FIELDS = ['adult', 'is_adult', 'censored'];

function commonFields(item: CollectedItem, category: StalkerCategory, providerOrder: number) {
  return {
    id: item.remoteId,
    providerOrder,
    group: category.name,
    categoryId: normalizeStalkerCategoryId(firstPresent(item, CATEGORY_FIELDS)) ?? category.id,
    isAdult: category.isAdult || ADULT_FIELDS.some((field) => isOne(item[field])),
  };
}

const pictureOf = (item: JsonObject) =>
  firstText(item, 'logo', 'cover', 'poster', 'movie_image', 'screenshot_uri');

const titleFields = (item: CollectedItem) => ({
  name: firstText(item, 'name', 'title') ?? item.remoteId,
  cover: pictureOf(item),
  description: firstText(item, 'description', 'plot'),
  rating: firstText(item, 'rating'),
});

function locatorOf(
  section: 'live' | 'vod',
  item: CollectedItem,
  categoryId: string,
): ProviderPlaybackLocator {
  const command = firstText(item, 'cmd', 'command');
  return {
    source: 'stalker-api',
    section,
    remoteId: item.remoteId,
    categoryId,
    ...(command && { command }),
  };
}

export type MapStalkerItem<T> = (item: CollectedItem, category: StalkerCategory, providerOrder: number) => T;

export const mapStalkerChannel: MapStalkerItem<LibraryChannel> = (item, category, providerOrder) => {
  const common = commonFields(item, category, providerOrder);
  const guideId = firstText(item, 'xmltv_id', 'epg_channel_id', 'epg_channel');
  return {
    ...common,
    name: firstText(item, 'name', 'title', 'tv_genre') ?? item.remoteId,
    url: '',
    logo: pictureOf(item),
    tvgId: guideId,
    epgChannelId: guideId,
    streamId: firstText(item, 'stream_id') ?? item.remoteId,
    playbackLocator: locatorOf('live', item, common.categoryId),
  };
};

export const mapStalkerMovie: MapStalkerItem<LibraryMovie> = (item, category, providerOrder) => {
  const common = commonFields(item, category, providerOrder);
  return {
    ...common,
    ...titleFields(item),
    streamUrl: '',
    containerExtension: firstText(item, 'container_extension', 'containerExtension'),
    playbackLocator: locatorOf('vod', item, common.categoryId),
  };
};

/** Seasons and episodes come later, with the details of the series. */
export const mapStalkerSeries: MapStalkerItem<LibrarySeries> = (item, category, providerOrder) => {
  const seasonCount = Number(item.season_count);
  return {
    ...commonFields(item, category, providerOrder),
    ...titleFields(item),
    seasonCount: Number.isFinite(seasonCount) ? seasonCount : undefined,
    seasons: [],
  };
};
