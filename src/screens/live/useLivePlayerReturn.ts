import { useEffect, useEffectEvent } from 'react';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { readTvLiveReturnTarget } from '../../browse/playerReturn';
import { resolvePlayerLiveCategoryTitle } from '../../browse/resolvePlayerLiveCategoryTitle';
import { useIPTVLibraryAccess } from '../../state';
import { useNavigation, useRoute } from '../../ui/ui';

interface LivePlayerReturn {
  isActive: boolean;
  groups: readonly ProviderLibraryDataGroup[];
  /** The player has left word; which category it means is not known yet. */
  onReturn(): void;
  onTarget(target: { categoryTitle?: string; channelId?: string }): void;
}

/**
 * The player names the channel that it was left on. The category that it names may be the one that it was opened
 * from: after zapping the channel knows better.
 */
export function useLivePlayerReturn({ isActive, groups, ...options }: LivePlayerReturn): void {
  const navigation = useNavigation();
  const { getChannelById } = useIPTVLibraryAccess();
  const { categoryId, channelId } = readTvLiveReturnTarget(useRoute().params);
  const tellReturn = useEffectEvent(options.onReturn);
  const tellTarget = useEffectEvent(options.onTarget);
  const isWaiting = isActive && Boolean(categoryId || channelId);
  useEffect(() => {
    if (isWaiting) tellReturn();
  }, [isWaiting]);
  useEffect(() => {
    if (!isWaiting || groups.length === 0) return;
    let isLatest = true;
    const find = async () => {
      const channel = channelId ? await getChannelById(channelId).catch(() => null) : null;
      if (!isLatest) return;
      const categoryTitle = channel
        ? resolvePlayerLiveCategoryTitle(groups, channel, categoryId)
        : categoryId;
      tellTarget({ categoryTitle, channelId });
      // Taken over for good: otherwise the next visit to the tab would end here again.
      navigation.setParams({ returnGroupId: undefined, focusChannelId: undefined });
    };
    void find();
    return () => {
      isLatest = false;
    };
  }, [isWaiting, groups, categoryId, channelId, getChannelById, navigation]);
}
