import { useMemo } from 'react';
import { useIPTVCollections, useIPTVProfiles } from '../../../state';
import type { LiveChannel } from '../LiveChannelList';
import type { LiveViewMode } from '../useLiveViewMode';
import { useEpgGuideFavoritesPreference } from './useEpgGuideFavoritesPreference';

export interface GuideChannels {
  shownChannels: readonly LiveChannel[];
  favoriteKeys: ReadonlySet<string>;
  favoritesOnly: boolean;
  toggleFavoritesOnly(): void;
  /** A channel that is left out can't get the focus back, whatever is loaded. */
  canShow(channelId: string): boolean;
}

/** The channels of the category that are on screen: the guide can leave out all but the favourites. */
export function useGuideChannels(channels: readonly LiveChannel[], viewMode: LiveViewMode): GuideChannels {
  const { currentProfile, isAllProvidersScope } = useIPTVProfiles();
  const { favorites } = useIPTVCollections();
  const { favoritesOnly, toggleFavoritesOnly } = useEpgGuideFavoritesPreference({
    profileId: currentProfile?.id,
    isAllProvidersScope,
  });
  const favoriteKeys = useMemo(() => new Set(favorites.map(({ libraryKey }) => libraryKey)), [favorites]);
  const leavesOut = viewMode === 'epg' && favoritesOnly;
  const shownChannels = useMemo(
    () => (leavesOut ? channels.filter(({ libraryKey }) => favoriteKeys.has(libraryKey)) : channels),
    [channels, favoriteKeys, leavesOut],
  );
  return {
    shownChannels,
    favoriteKeys,
    favoritesOnly,
    toggleFavoritesOnly,
    canShow: (channelId: string) => !leavesOut || favoriteKeys.has(channelId),
  };
}
