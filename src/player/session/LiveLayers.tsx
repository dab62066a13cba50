import { useTranslation } from 'react-i18next';
import { useNoGuideText } from '../../browse/useNoGuideText';
import type { EpgProgram } from '../../library/epgTypes';
import { useIPTVEpgLibrary } from '../../state';
import { ChannelSwitchOverlay } from '../overlays/ChannelSwitchOverlay';
import { PlayerCategoryDrawer } from '../overlays/PlayerCategoryDrawer';
import { PlayerChannelDrawer } from '../overlays/PlayerChannelDrawer';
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
  const noGuide = useNoGuideText();
  const { switchChannel } = live;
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
      {live.showChannelDrawer && (
        <PlayerChannelDrawer
          channels={live.drawerChannels}
          currentChannelId={live.currentDrawerChannelId}
          epg={epg}
          hasMore={live.drawerHasMore}
          isLoadingMore={live.isDrawerLoadingMore}
          loadMoreFailed={live.drawerLoadMoreFailed}
          noEpgLabel={noGuide}
          onClose={live.closeLiveDrawer}
          onLoadMore={live.loadMore}
          onSelect={live.selectDrawerChannel}
          retryLabel={t('errorBoundary.retry')}
          title={t('channels')}
        />
      )}
      {live.showCategoryDrawer && (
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
