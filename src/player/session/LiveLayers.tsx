import { useTranslation } from 'react-i18next';
import { isIOSAppOnMac, isTV } from '../../core/device/runtimePlatform';
import type { EpgProgram } from '../../library/epgTypes';
import { useIPTVEpgLibrary } from '../../state';
import { ChannelSwitchOverlay } from '../overlays/ChannelSwitchOverlay';
import { PlayerCategoryDrawer } from '../overlays/PlayerCategoryDrawer';
import { PlayerChannelDrawer } from '../overlays/PlayerChannelDrawer';
import { PlayerMobileLiveDrawer } from '../overlays/PlayerMobileLiveDrawer';
import type { PlayerScreenLayout } from './playerScreenLayout';
import type { LiveTelevision } from './useLiveTelevision';

interface LiveLayersProps {
  live: LiveTelevision;
  currentProgram: EpgProgram | null;
  layout: PlayerScreenLayout;
}

/** Channels over the picture: the one that the keys lead to, and all to choose from. */
export function LiveLayers({ live, currentProgram, layout }: LiveLayersProps) {
  const { t } = useTranslation();
  const { epg } = useIPTVEpgLibrary();
  const { switchChannel } = live;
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
          currentProgram={currentProgram}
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
