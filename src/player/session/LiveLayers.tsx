import { useTranslation } from 'react-i18next';
import { resolveShownPrograms } from '../../browse/resolveShownPrograms';
import { isIOSAppOnMac, isTV } from '../../core/device/runtimePlatform';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import { useIPTVEpgLibrary } from '../../state';
import { ChannelSwitchOverlay } from '../overlays/ChannelSwitchOverlay';
import { PlayerCategoryDrawer } from '../overlays/PlayerCategoryDrawer';
import { PlayerChannelDrawer } from '../overlays/PlayerChannelDrawer';
import { PlayerMobileLiveDrawer } from '../overlays/PlayerMobileLiveDrawer';
import { usePlayerWallClock } from '../overlays/usePlayerWallClock';
import type { PlayerScreenLayout } from './playerScreenLayout';
import type { LiveTelevision } from './useLiveTelevision';

interface LiveLayersProps {
  live: LiveTelevision;
  layout: PlayerScreenLayout;
}

/** Channels over the picture: the one that the keys lead to, and all to choose from. */
export function LiveLayers({ live, layout }: LiveLayersProps) {
  const { t } = useTranslation();
  const { epg } = useIPTVEpgLibrary();
  const now = usePlayerWallClock();
  const { switchChannel } = live;
  // Whoever zaps fast is ahead of what plays.
  const shown = switchChannel && resolveShownPrograms(getEpgProgramsForChannel(epg, switchChannel), now);
  const channels = {
    channels: live.drawerChannels,
    currentChannelId: live.currentDrawerChannelId,
    epg,
    hasMore: live.drawerHasMore,
    isLoadingMore: live.isDrawerLoadingMore,
    loadMoreFailed: live.drawerLoadMoreFailed,
    onClose: live.closeLiveDrawer,
    onLoadMore: live.loadMore,
    onSelect: live.selectDrawerChannel,
    retryLabel: t('errorBoundary.retry'),
  };
  return (
    <>
      {live.channelSwitchVisible && switchChannel && (
        <ChannelSwitchOverlay
          channel={switchChannel}
          channelNumber={live.switchChannelNumber}
          currentProgram={shown?.currentProgram ?? null}
          opacity={live.channelSwitchOpacity}
          right={layout.paddingRight}
          top={layout.paddingTop}
        />
      )}
      {isIOSAppOnMac && live.liveDrawerOpen && (
        <PlayerMobileLiveDrawer
          {...channels}
          categories={live.categoryGroups}
          onOpenCategories={live.openCategoryDrawer}
          onOpenChannels={live.openChannelDrawer}
          onSelectCategory={live.handleDrawerCategorySelect}
          selectedCategoryTitle={live.selectedCategoryTitle}
          showsCategories={live.showCategoryDrawer}
        />
      )}
      {isTV && live.showChannelDrawer && <PlayerChannelDrawer {...channels} title={t('channels')} />}
      {isTV && live.showCategoryDrawer && (
        <PlayerCategoryDrawer
          categories={live.categoryGroups}
          onClose={live.closeLiveDrawer}
          onSelect={live.handleDrawerCategorySelect}
          selectedKey={live.selectedCategoryTitle}
          title={t('categories')}
        />
      )}
    </>
  );
}
