/*
 * Keeps the chosen category title as state, feeds it to the channel source and corrects it by what
 * the source reports back. The title starts from the caller's group or, on TV, from the focus
 * memory, so it may name a category that is gone until the groups arrive and the effect settles
 * it. The caller is told of each change.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import type { LiveTabSurfaceProps } from '../../browse/tabSurface';
import { useEmptiedCategory } from '../../browse/useEmptiedCategory';
import { useLiveChannelDataSource } from '../../browse/useProviderLibraryDataSource';
import { isTV } from '../../core/device/runtimePlatform';
import { useIPTVParental } from '../../state';
import { getTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import type { LiveChannel } from './LiveChannelList';
import { getRememberedLiveCategory, resolveTvLiveCategoryTarget } from './resolveTvLiveCategoryTarget';

/**
 * One shared array, so that drawings without channels hand on the same reference.
 */
const NO_CHANNELS: readonly LiveChannel[] = [];

type Options = Pick<LiveTabSurfaceProps, 'isActive' | 'initialSelectedGroup' | 'onSelectedGroupChange'>;

/** The category that the live tab shows, by its title, and its channels. */
export function useLiveChannelController({ isActive, initialSelectedGroup, onSelectedGroupChange }: Options) {
  const { isAdultUnlocked } = useIPTVParental();
  const [selectedGroup, setSelectedGroup] = useState(
    () => initialSelectedGroup ?? (isTV ? getRememberedLiveCategory(getTvFocusMemory()) : undefined),
  );
  const source = useLiveChannelDataSource({
    selectedGroup,
    includeAdult: isAdultUnlocked,
    active: isActive,
  });
  const { groups, chosenTitle } = source;
  // For one drawing after a choice the source still has the channels of the category before.
  const selectedItems = source.itemsMatchSelectedGroup ? source.selectedItems : NO_CHANNELS;
  const firstTitle = selectedItems.length > 0 ? source.selectedGroupMeta?.title : undefined;
  useEffect(() => {
    // Without groups no title can be judged, so the initial one stays until they load.
    if (groups.length === 0) return;
    // A remembered title counts only while its category has channels: with Sport at 0 and News at
    // 12, a remembered Sport gives way to firstTitle.
    const titles = groups.filter(({ count }) => count > 0).map(({ title }) => title);
    setSelectedGroup(chosenTitle ?? resolveTvLiveCategoryTarget(getTvFocusMemory(), titles, firstTitle));
  }, [groups, chosenTitle, firstTitle]);
  // Below, or the title would be back at once.
  useEmptiedCategory(source.selectedGroupMeta, selectedItems.length > 0, () => setSelectedGroup(undefined));
  // An effect event, so that a new callback from the caller does not tell the same title again.
  const tellSelectedGroup = useEffectEvent(onSelectedGroupChange);
  useEffect(() => tellSelectedGroup(selectedGroup), [selectedGroup]);
  // selectedItems follows the spread, or the source's own would replace the filtered ones.
  return { ...source, selectedItems, selectedGroup, setSelectedGroup };
}

export type LiveChannelController = ReturnType<typeof useLiveChannelController>;
