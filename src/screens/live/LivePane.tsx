import { type ReactNode, type Ref, useMemo } from 'react';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import { isTV } from '../../core/device/runtimePlatform';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useIPTVProfiles } from '../../state';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { type FixedListElement, StyleSheet, TVFocusGuideView, View } from '../../ui/ui';
import { resolveChannelListDensityMetrics } from './channelListDensityMetrics';
import { LiveEpgSurface } from './guide/LiveEpgSurface';
import type { GuideChannels } from './guide/useGuideChannels';
import { LiveChannelList } from './LiveChannelList';
import type { LiveFocus } from './LiveFocus';
import { LivePreview } from './LivePreview';
import { NoChannels } from './NoChannels';
import type { LiveChannelController } from './useLiveChannelController';
import type { LiveViewMode } from './useLiveViewMode';

interface LivePaneProps {
  controller: LiveChannelController;
  focus: LiveFocus;
  guideChannels: GuideChannels;
  listRef: Ref<FixedListElement>;
  header: ReactNode;
  viewMode: LiveViewMode;
}

/** The channels of the selected category, or why there are none, and beside them more of the one that has the focus. */
export function LivePane(props: LivePaneProps) {
  const { controller, focus, guideChannels, header, viewMode } = props;
  const { groups, selectedGroupMeta, selectedItems: channels, hasMore, isLoadingMore, loadMore } = controller;
  const { densityPreset } = useTheme();
  const { isAllProvidersScope } = useIPTVProfiles();
  const tvMetrics = useTvPlatformMetrics();
  const metrics = useMemo(
    () =>
      resolveChannelListDensityMetrics({
        isTV,
        densityRowHeight: densityPreset.rowHeight,
        tvMetrics,
        showProviderBadge: isAllProvidersScope,
      }),
    [densityPreset, tvMetrics, isAllProvidersScope],
  );
  const categoryTitle = selectedGroupMeta?.title;
  const numberBase = useMemo(() => {
    const index = groups.findIndex(({ title }) => title === categoryTitle);
    return groups.slice(0, Math.max(0, index)).reduce((sum, { count }) => sum + count, 0);
  }, [groups, categoryTitle]);
  const list = { ref: props.listRef, channels, header, hasMore, isLoadingMore, loadMore };
  return (
    <View style={styles.panes}>
      <TVFocusGuideView autoFocus style={styles.channels}>
        {channels.length > 0 && viewMode === 'epg' ? (
          <LiveEpgSurface
            {...list}
            {...guideChannels}
            key={selectedGroupMeta?.key}
            focusedChannelId={focus.focusedChannelId}
          />
        ) : channels.length > 0 ? (
          <LiveChannelList
            {...list}
            key={selectedGroupMeta?.key}
            favoriteKeys={guideChannels.favoriteKeys}
            metrics={metrics}
            numberBase={numberBase}
          />
        ) : (
          <NoChannels
            focus={focus}
            header={header}
            isReading={controller.isLoadingCategories || !controller.itemsMatchSelectedGroup}
            viewMode={viewMode}
          />
        )}
        {isTV && <MiniPlayerDoorway />}
      </TVFocusGuideView>
      {isTV && tvMetrics.layout.showPreviewPanel && viewMode === 'list' && (
        <LivePreview
          categoryTitle={categoryTitle}
          channels={channels}
          focusedChannelId={focus.focusedChannelId}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  panes: { flex: 1, minHeight: 0, flexDirection: 'row' },
  channels: { flex: 1, minWidth: 0 },
});
