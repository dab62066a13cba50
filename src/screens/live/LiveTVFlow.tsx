import { useImperativeHandle, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import type { LiveTabSurfaceProps } from '../../browse/tabSurface';
import { isTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { useTheme } from '../../core/theme/ThemeProvider';
import {
  navigateToPlayer,
  useIPTVAppState,
  useIPTVParental,
  useIPTVPlayback,
  useIPTVProfiles,
} from '../../state';
import { rememberTvFocusedCategory } from '../../tv/focusMemory/rememberTvFocus';
import { getTvFocusMemory } from '../../tv/focusMemory/TvFocusMemory';
import { MediaEmptyState, MediaLoadingState } from '../../tv/kit';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { useNewest } from '../../tv/useNewest';
import { StyleSheet, TVFocusGuideView, type TvElement, useIsFocused, useNavigation, View } from '../../ui/ui';
import { resolveChannelListDensityMetrics } from './channelListDensityMetrics';
import { LiveCategoryDrawer } from './LiveCategoryDrawer';
import { LiveChannelList } from './LiveChannelList';
import { type LiveRowHost, LiveRowHostContext } from './LiveChannelRow';
import { LivePreview } from './LivePreview';
import { playLiveChannel } from './playLiveChannel';
import { useLiveChannelController } from './useLiveChannelController';
import { useLiveFocus } from './useLiveFocus';
import { useLivePlayerReturn } from './useLivePlayerReturn';

/** The live tab: the channels of one category, and the way to the others. */
export function LiveTVFlow(props: LiveTabSurfaceProps) {
  const { isActive, returnTab } = props;
  const { t } = useTranslation();
  const { accent, densityPreset } = useTheme();
  const { isLoading } = useIPTVAppState();
  const { isAllProvidersScope } = useIPTVProfiles();
  const tvMetrics = useTvPlatformMetrics();
  const navigation = useNavigation();
  const isOnTop = useIsFocused();
  const { isChannelLocked } = useIPTVParental();
  const { playStream } = useIPTVPlayback();
  const controller = useLiveChannelController(props);
  const { groups, selectedItems, selectedGroupMeta, isLoadingInitialPage } = controller;
  const categoryTitle = selectedGroupMeta?.title;
  const [isDrawerOpen, setDrawerOpen] = useState(false);
  const headerRef = useRef<TvElement>(null);
  const openCategories = () => setDrawerOpen(groups.length > 0);
  const isFree = isTV && isActive && isOnTop && !isDrawerOpen;
  const { focus, list, getRefCallback } = useLiveFocus({ controller, isFree, headerRef, openCategories });

  const selectCategory = (title: string) => {
    if (isTV) rememberTvFocusedCategory(getTvFocusMemory(), title);
    focus.enterCategory();
    if (title === categoryTitle) list.current?.scrollToOffset({ offset: 0, animated: false });
    controller.setSelectedGroup(title);
    setDrawerOpen(false);
  };
  useLivePlayerReturn({
    isActive,
    groups,
    onReturn: () => focus.awaitReturn(),
    onTarget({ categoryTitle: title, channelId }) {
      setDrawerOpen(false);
      if (title) controller.setSelectedGroup(title);
      focus.returnTo(channelId ?? null);
    },
  });

  const press = (channelId: string) => {
    const channel = selectedItems.find(({ id }) => id === channelId);
    if (!channel || (isTV && focus.isSelectSuppressed)) return;
    playLiveChannel(
      channel,
      { categoryTitle, returnTab },
      {
        isChannelLocked,
        playStream,
        openPlayer: (params) => navigateToPlayer(navigation, params),
        askForPin: () => {},
      },
    );
  };
  const newest = useNewest({ press });
  const host = useMemo<LiveRowHost>(
    () => ({
      getRefCallback,
      press: (id) => newest.current.press(id),
      openActions: () => {},
      markFocused: (id) => focus.markRowFocused(id),
    }),
    [getRefCallback, focus],
  );

  useImperativeHandle(props.ref, () => {
    const closeTransientUi = () => {
      setDrawerOpen(false);
      return isDrawerOpen;
    };
    const resolveFocusReturn = () => focus.resolveFocusReturn();
    return {
      isDataReady: () => !isLoading && !controller.isLoadingCategories && controller.itemsMatchSelectedGroup,
      focusPrimaryContent: resolveFocusReturn,
      restoreReturnTarget: resolveFocusReturn,
      isCategoryDrawerOpen: () => isDrawerOpen,
      closeTransientUi,
      handleBack: closeTransientUi,
    };
  });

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
  const numberBase = useMemo(() => {
    const index = groups.findIndex(({ title }) => title === categoryTitle);
    return groups.slice(0, Math.max(0, index)).reduce((sum, { count }) => sum + count, 0);
  }, [groups, categoryTitle]);
  const hasPreview = isTV && tvMetrics.layout.showPreviewPanel;
  return (
    <LiveRowHostContext value={host}>
      <View style={styles.screen}>
        <View style={styles.panes}>
          <TVFocusGuideView autoFocus onFocusLeave={() => focus.markListLeft()} style={styles.channels}>
            {selectedItems.length > 0 ? (
              <LiveChannelList
                key={categoryTitle}
                ref={list}
                channels={selectedItems}
                hasMore={controller.hasMore}
                isLoadingMore={controller.isLoadingMore}
                loadMore={controller.loadMore}
                metrics={metrics}
                numberBase={numberBase}
              />
            ) : isLoadingInitialPage ? (
              <MediaLoadingState accent={accent} />
            ) : (
              <MediaEmptyState icon="tv-off" title={t('noChannelsAvailable')} />
            )}
            {isTV && <MiniPlayerDoorway />}
          </TVFocusGuideView>
          {hasPreview && (
            <LivePreview categoryTitle={categoryTitle} channels={selectedItems} focusedId={focus.focusedId} />
          )}
        </View>
        <LiveCategoryDrawer
          groups={groups}
          isOpen={isDrawerOpen}
          onClose={() => setDrawerOpen(false)}
          onClosedFocusReturn={() => focus.returnFromDrawer()}
          onSelect={selectCategory}
          selectedTitle={categoryTitle}
        />
      </View>
    </LiveRowHostContext>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: settingsPalette.background },
  channels: { flex: 1, minWidth: 0 },
  panes: { flex: 1, minHeight: 0, flexDirection: 'row' },
});
