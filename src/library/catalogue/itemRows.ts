import type { SqlValue } from '../../native/sqlEngine';
import type { LibraryChannel, LibraryKind, LibraryMovie, LibrarySeries } from '../libraryTypes';
import { normalizeProviderLibrarySearchText } from '../normalizeProviderLibrarySearchText';
import {
  getPersistedProviderPlaybackLocator,
  getPersistedProviderSeriesDetails,
} from '../playback/providerPlaybackLocator';
import type { M3UIdentity } from '../playlistIdentity/m3uItemIdentities';
import {
  adultFlag,
  nameOr,
  numberOrNull,
  orderOr,
  textOr,
  textOrNull,
  wholeNumberOrNull,
} from './storedValues';

export interface LibraryItems {
  live: LibraryChannel;
  movie: LibraryMovie;
  series: LibrarySeries;
}
export type AnyLibraryItem = LibraryItems[LibraryKind];

/** Items of a playlist bring along what they are known by. */
export type ItemToStage<K extends LibraryKind> = LibraryItems[K] & { identity?: M3UIdentity };

const UNCATEGORIZED = 'Uncategorized';

/** An item without a category id is filed under its group's name. */
export function getProviderLibraryCategoryFromItem(item: AnyLibraryItem) {
  const group = textOrNull(item.group);
  const categoryId = textOrNull(item.categoryId) ?? group ?? UNCATEGORIZED;
  return { categoryId, name: nameOr(group, categoryId) };
}

function naming(item: AnyLibraryItem, unnamed: string, position: number): SqlValue[] {
  const name = nameOr(item.name, unnamed);
  const key = normalizeProviderLibrarySearchText(name);
  return [textOr(item.id, name), name, key, key, orderOr(item.providerOrder, position)];
}

function grouping(item: AnyLibraryItem): SqlValue[] {
  const { name, categoryId } = getProviderLibraryCategoryFromItem(item);
  return [name, categoryId];
}

function details(item: LibraryMovie | LibrarySeries): SqlValue[] {
  return [
    textOrNull(item.cover),
    textOrNull(item.description),
    textOrNull(item.rating),
    numberOrNull(item.voteAverage),
    numberOrNull(item.rating5Based),
  ];
}

/** What has no column, as JSON; `null` for nothing or for what JSON cannot hold. */
function extrasOf(fields: Record<string, unknown>): string | null {
  try {
    const text = JSON.stringify(fields);
    return text === '{}' ? null : text;
  } catch {
    return null;
  }
}

function liveExtras(channel: LibraryChannel) {
  const { catchupId, catchupDays, catchupSource, catchupTimeZone, playbackLocator } = channel;
  if ((playbackLocator ?? catchupId ?? catchupDays ?? catchupSource ?? catchupTimeZone) === undefined)
    return null;
  return extrasOf({
    catchupId,
    catchupDays,
    catchupSource,
    catchupTimeZone,
    playbackLocator: getPersistedProviderPlaybackLocator(playbackLocator),
  });
}

/** The values of an item's columns, in the order of the table. */
const ROWS: { [K in LibraryKind]: (item: LibraryItems[K], position: number) => SqlValue[] } = {
  live: (item, position) => [
    ...naming(item, 'Unknown Channel', position),
    textOr(item.url, ''),
    textOrNull(item.logo),
    ...grouping(item),
    textOrNull(item.tvgId),
    textOrNull(item.epgChannelId),
    textOrNull(item.streamId),
    textOrNull(item.containerExtension),
    adultFlag(item.isAdult),
    wholeNumberOrNull(item.tvArchive),
    wholeNumberOrNull(item.tvArchiveDuration),
    liveExtras(item),
  ],
  movie: (item, position) => [
    ...naming(item, 'Unknown Movie', position),
    textOr(item.streamUrl, ''),
    ...details(item),
    ...grouping(item),
    textOrNull(item.containerExtension),
    adultFlag(item.isAdult),
    extrasOf({ playbackLocator: getPersistedProviderPlaybackLocator(item.playbackLocator) }),
  ],
  series: (item, position) => [
    ...naming(item, 'Unknown Series', position),
    ...details(item),
    ...grouping(item),
    wholeNumberOrNull(item.seasonCount),
    adultFlag(item.isAdult),
    item.seasons?.length > 0 ? extrasOf({ seasons: getPersistedProviderSeriesDetails(item).seasons }) : null,
  ],
};

export function buildItemRow<K extends LibraryKind>(
  kind: K,
  item: LibraryItems[K],
  position: number,
): SqlValue[] {
  return ROWS[kind](item, position);
}

/** The values of the items' staged rows, one after another. */
export function buildStagedItemRows<K extends LibraryKind>(
  kind: K,
  items: readonly ItemToStage<K>[],
  startOrder: number,
): SqlValue[] {
  const values: SqlValue[] = [];
  items.forEach((item, index) => {
    const { locator, metadataSignature } = item.identity ?? {};
    values.push(...buildItemRow(kind, item, startOrder + index), locator, metadataSignature);
  });
  return values;
}
