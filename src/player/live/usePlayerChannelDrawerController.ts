/*
 * Holds the state behind the two drawers: which one is open, which category is chosen and which
 * list of channels is shown. That list has three sources: the window around the playing channel, a
 * category being browsed, or a snapshot of the list that a channel was picked from. Choosing a
 * category starts a load, and the drawer moves on to the channels once the loaded items match the
 * choice. Choosing a channel from a category freezes the shown list and starts playback. An effect
 * returns to the window once the snapshot has served its turn.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { resolvePlayerLiveCategoryTitle } from '../../browse/resolvePlayerLiveCategoryTitle';
import { useLiveChannelDataSource } from '../../browse/useProviderLibraryDataSource';
import type { LibraryChannel, LibraryKey } from '../../library/libraryTypes';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import {
  type DrawerChannel,
  type DrawerSource,
  shouldUseCurrentPlayerChannelWindow,
  withoutLocked,
} from './liveDrawerRules';
import { PLAYBACK_CHANNEL_WINDOW_LIMIT } from './usePlaybackChannelWindow';

export interface ChannelDrawerInput {
  /** A channel plays live on the whole screen, on a device that has the drawers. */
  active: boolean;
  currentChannels: readonly DrawerChannel[];
  currentChannel: DrawerChannel | null;
  /** Where people came from. */
  currentCategoryTitle: string | null;
  playingId: string | undefined;
  includeAdult: boolean;
  lockedChannels: readonly LibraryKey[];
  /** People come back to this one. */
  onLiveChannelSelected(channel: LibraryChannel, categoryTitle?: string): void;
  playStream(stream: PlaybackStream): boolean;
  showChannelSwitchBriefly(): void;
}

const CURRENT: DrawerSource = { kind: 'current' };

/** The drawers over the picture: the channels on one side, their categories on the other. */
export function usePlayerChannelDrawerController(input: ChannelDrawerInput) {
  const { active, currentChannels, currentChannel, currentCategoryTitle, playingId, lockedChannels } = input;
  const [drawerMode, setDrawerMode] = useState<'closed' | 'channels' | 'categories'>('closed');
  const [source, setSource] = useState<DrawerSource>(CURRENT);
  // Only the first render reads this starting value; later the title changes through the setters
  // below.
  const [categoryTitle, setCategoryTitle] = useState(currentCategoryTitle ?? currentChannel?.group);
  /** Chosen, and its channels are awaited. */
  const [isAwaited, setAwaited] = useState(false);
  const category = useLiveChannelDataSource({
    selectedGroup: categoryTitle,
    includeAdult: input.includeAdult,
    active,
    loadItems: active && source.kind !== 'current',
    pageSize: PLAYBACK_CHANNEL_WINDOW_LIMIT,
  });
  const { groups, hasMore, chosenTitle } = category;
  const selectedItems = useMemo(
    () => withoutLocked(category.selectedItems, lockedChannels),
    [category.selectedItems, lockedChannels],
  );
  // Set during render and not in an effect, so that React renders again before anything is shown
  // under the outdated title. A snapshot taken under the old title is renamed with it, as
  // isSnapshotLoaded compares the two. The inequality ends the repetition.
  if (chosenTitle !== undefined && chosenTitle !== categoryTitle) {
    setCategoryTitle(chosenTitle);
    if (source.kind === 'categorySnapshot' && source.categoryTitle === categoryTitle)
      setSource({ ...source, categoryTitle: chosenTitle });
  }
  const liveCategoryTitle = resolvePlayerLiveCategoryTitle(groups, currentChannel, currentCategoryTitle);

  const isSnapshot = source.kind === 'categorySnapshot';
  const hasChannels = selectedItems.length > 0;
  // More of its category may have been read since, or its first page anew.
  const isSnapshotLoaded =
    isSnapshot &&
    source.categoryTitle === categoryTitle &&
    hasChannels &&
    (!hasMore || selectedItems.length >= source.channels.length);
  // The snapshot is listed until the loaded category is at least as long, so the list does not
  // shrink while people look at it. With 700 channels in the snapshot and 500 loaded, the snapshot
  // stays as long as there is more to read.
  const listed = isSnapshot && !isSnapshotLoaded ? source.channels : selectedItems;
  const hasLeftSnapshot = isSnapshot && playingId !== undefined && !listed.some(({ id }) => id === playingId);
  // The rule is given the channels that are listed, not those first stored. Items that belong to
  // another group count as an unfinished category.
  const hasCaughtUp = shouldUseCurrentPlayerChannelWindow({
    source: isSnapshot ? { ...source, channels: listed } : source,
    currentChannels,
    groups,
    categoryHasMore: hasMore || !category.itemsMatchSelectedGroup,
  });
  useEffect(() => {
    if (hasCaughtUp || hasLeftSnapshot) setSource(CURRENT);
  }, [hasCaughtUp, hasLeftSnapshot]);

  // The group and the items must both match the chosen title, or the drawer would open on the
  // channels of the category before.
  const isChosenLoaded =
    isAwaited && category.selectedGroupMeta?.title === categoryTitle && category.itemsMatchSelectedGroup;
  useEffect(() => {
    if (!isChosenLoaded) return;
    // Cleared at once, so each choice moves the drawer on no more than one time and later changes
    // to the list do not pull people out of the categories.
    setAwaited(false);
    // An empty category leaves people where they can choose another one.
    if (hasChannels) setDrawerMode((mode) => (mode === 'categories' ? 'channels' : mode));
  }, [isChosenLoaded, hasChannels]);

  const isCurrent = source.kind === 'current';

  return {
    categoryGroups: groups,
    categoryWindowAvailable: groups.length > 0,
    selectedCategoryTitle: categoryTitle,
    drawerChannels: isCurrent ? currentChannels : listed,
    currentDrawerChannelId: playingId,
    drawerHasMore: !isCurrent && hasMore,
    isDrawerLoadingMore: !isCurrent && category.isLoadingMore,
    drawerLoadMoreFailed: !isCurrent && category.error !== null && hasChannels,
    loadMore: category.loadMore,
    liveDrawerOpen: drawerMode !== 'closed',
    showChannelDrawer: drawerMode === 'channels',
    showCategoryDrawer: drawerMode === 'categories',

    openChannelDrawer(): void {
      setAwaited(false);
      // A snapshot is kept, so the drawer opens on the list that the channel was picked from. A
      // category that was merely browsed gives way to the current window.
      if (!isSnapshot) setSource(CURRENT);
      setDrawerMode('channels');
    },
    openCategoryDrawer(): void {
      setAwaited(false);
      // The selection goes back to the title resolved for the playing channel; without one, the
      // title chosen last stays.
      if (liveCategoryTitle) setCategoryTitle(liveCategoryTitle);
      setDrawerMode('categories');
    },
    closeChannelDrawer: useCallback(() => {
      setAwaited(false);
      setDrawerMode('closed');
    }, []),
    handleDrawerCategorySelect({ title }: ProviderLibraryDataGroup): void {
      setCategoryTitle(title);
      // Any source but 'current' turns on loadItems above, which is what makes the channels of
      // this category load.
      setSource({ kind: 'category' });
      setAwaited(true);
    },
    handleDrawerChannelSelect(channel: DrawerChannel): void {
      setDrawerMode('closed');
      // Choosing the channel that already plays just closes the drawer and does not restart the
      // stream.
      if (playingId === undefined || channel.id === playingId) return;
      // A snapshot brings its own title, because categoryTitle may have moved on when the category
      // drawer was opened.
      const title = isCurrent ? liveCategoryTitle : isSnapshot ? source.categoryTitle : categoryTitle;
      if (!isCurrent)
        setSource({
          kind: 'categorySnapshot',
          categoryTitle: title ?? '',
          channels: listed,
          selected: channel,
        });
      input.onLiveChannelSelected(channel, title);
      input.playStream(channelToPlaybackStream(channel));
      input.showChannelSwitchBriefly();
    },
  };
}
