/*
 * Shapes watched and liked items into the payload that launchers read. Items are first selected
 * and limited, then mapped: live ones get programmes from the guide, others get playback progress.
 * The guide is optional, and an item without a known channel or without upcoming programmes simply
 * has none. The selection functions are shared with the publisher and the guide loader, so the
 * channels that are loaded are the ones that are shown.
 */
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import type { LibraryChannel, LibraryKey, LibrarySection } from '../../library/libraryTypes';
import { clock } from '../../native/clock';

/**
 * A day in milliseconds: 24 * 60 * 60 * 1000. It is both the span the loader asks for and the
 * limit of the selection.
 */
export const TOP_SHELF_GUIDE_MS = 86_400_000;
const MOST_PROGRAMMES = 24;
const MOST_RECENT_ITEMS = 5;
const MOST_FAVORITES = 20;

/** Launchers know this form: the names and the order of the fields stay. */
export interface TvTopShelfPayload {
  profileId: string;
  updatedAt: number;
  recentItems: TvTopShelfItem[];
  favoriteItems: TvTopShelfItem[];
  /**
   * Stays an empty list, because the field belongs to the form that launchers know.
   */
  liveChannels: never[];
}

export interface TvTopShelfItem {
  id: LibraryKey;
  type: LibrarySection;
  name: string;
  icon?: string;
  artworkShape: 'poster';
  lastWatchedAt?: number;
  addedAt?: number;
  /** From 0 to 1. */
  playbackProgress?: number;
  programmes?: TvTopShelfProgramme[];
}

export type TvTopShelfProgramme = Pick<EpgProgram, 'title' | 'start' | 'end'>;

export interface TvTopShelfGuide {
  epg: EpgRecord;
  channels: ReadonlyMap<LibraryKey, LibraryChannel>;
}

/** What runs now or begins within a day. */
export function selectUpcomingProgrammes(programmes: readonly EpgProgram[], now: number): EpgProgram[] {
  // The end must lie after both now and the start, which drops finished programmes and those
  // without a length. With now at 1,000,000, one that runs from 999,990 to 4,599,990 stays, and
  // one that ended at 1,000,000 goes. The order of the input is kept, so the limit takes the
  // earliest ones if the input is sorted by start.
  return programmes
    .filter(
      ({ title, start, end }) =>
        Number.isFinite(start) &&
        Number.isFinite(end) &&
        end > Math.max(now, start) &&
        start < now + TOP_SHELF_GUIDE_MS &&
        title.trim() !== '',
    )
    .slice(0, MOST_PROGRAMMES);
}

/** Adult entries never reach the home screen of the device through what was watched. */
export function selectTopShelfItems(
  recentlyWatched: readonly RecentlyWatchedItem[],
  favorites: readonly FavoriteItem[],
) {
  // Filtering comes before the limit, so an adult entry does not use up one of the five places.
  return {
    recent: recentlyWatched.filter(({ isAdult }) => isAdult !== true).slice(0, MOST_RECENT_ITEMS),
    favorites: favorites.slice(0, MOST_FAVORITES),
  };
}

function getPlaybackProgress({ position, duration }: Partial<RecentlyWatchedItem> = {}): number | undefined {
  // A zero duration would give Infinity or NaN, which JSON writes as null. Undefined leaves the
  // field out instead.
  if (!Number.isFinite(position) || !Number.isFinite(duration) || duration! <= 0) return undefined;
  return Math.min(Math.max(position! / duration!, 0), 1);
}

export function buildTvTopShelfPayload(
  profileId: string,
  recentlyWatched: readonly RecentlyWatchedItem[],
  favorites: readonly FavoriteItem[] = [],
  updatedAt: number = clock.now(),
  guide?: TvTopShelfGuide,
): TvTopShelfPayload {
  const getProgrammes = ({ libraryKey }: CollectionItem): TvTopShelfProgramme[] | undefined => {
    const channel = guide?.channels.get(libraryKey);
    if (!guide || !channel) return undefined;
    // The guide was filtered at the time its loader was made. A loader can serve later payloads,
    // so programmes that have ended since are dropped here.
    const programmes = selectUpcomingProgrammes(getEpgProgramsForChannel(guide.epg, channel), updatedAt);
    return programmes.length > 0
      ? programmes.map(({ title, start, end }) => ({ title, start, end }))
      : undefined;
  };
  const toItem = (
    item: CollectionItem,
    time: Pick<TvTopShelfItem, 'lastWatchedAt' | 'addedAt'>,
  ): TvTopShelfItem => {
    const { libraryKey, type, name, icon } = item;
    const common = { id: libraryKey, type, name, icon, artworkShape: 'poster', ...time } as const;
    if (type === 'live') return { ...common, programmes: getProgrammes(item) };
    // Searched in the whole watched list and not in the selected five, so a favourite keeps its
    // progress after it has left the recent items.
    const watched = recentlyWatched.find((entry) => entry.libraryKey === libraryKey);
    return { ...common, playbackProgress: getPlaybackProgress(watched) };
  };
  const selected = selectTopShelfItems(recentlyWatched, favorites);
  return {
    profileId,
    updatedAt,
    recentItems: selected.recent.map((item) => toItem(item, { lastWatchedAt: item.lastWatchedAt })),
    favoriteItems: selected.favorites.map((item) => toItem(item, { addedAt: item.addedAt })),
    liveChannels: [],
  };
}
