import { useEffect, useMemo, useState } from 'react';
import { isAppleTV, isTV } from '../../core/device/runtimePlatform';
import { androidTvPreview } from '../../native/androidTvPreview';
import type { TopShelfGuideSources } from './TopShelfGuideLoader';
import { type TopShelfContent, TopShelfPublisher } from './TopShelfPublisher';

export function useTvTopShelfSync({
  currentProfile,
  visibleRecentlyWatched,
  visibleFavorites,
  epg,
  getChannelById,
  loadEpgWindowForChannels,
}: Omit<TopShelfContent, 'guideSources'> & TopShelfGuideSources): void {
  const [publisher] = useState(() => new TopShelfPublisher(androidTvPreview));
  const guideSources = useMemo(
    () => ({ epg, getChannelById, loadEpgWindowForChannels }),
    [epg, getChannelById, loadEpgWindowForChannels],
  );
  // Other launchers show no programmes: a new guide is no reason to publish again.
  const shownGuide = isAppleTV ? guideSources : undefined;
  // A profile that was read again is another object with the same content.
  const profileText = useMemo(() => JSON.stringify(currentProfile), [currentProfile]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the profile counts by its text.
  useEffect(() => {
    if (!isTV) return undefined;
    return publisher.start({
      currentProfile,
      visibleRecentlyWatched,
      visibleFavorites,
      guideSources: shownGuide,
    });
  }, [publisher, profileText, visibleRecentlyWatched, visibleFavorites, shownGuide]);
}
