import { memo, type ReactNode, useEffect, useImperativeHandle, useMemo } from 'react';
import { LivePrograms } from '../../browse/LivePrograms';
import type { HomeDashboardProps } from '../../browse/tabSurface';
import { useEntryPlaybackServices } from '../../browse/useEntryPlaybackServices';
import { isTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { spacing } from '../../core/theme/designTokens';
import { useIPTVCollections } from '../../state';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import { ScrollView, StyleSheet, TVFocusGuideView, View } from '../../ui/ui';
import { createHomePlayback, type HomePlayback } from './createHomePlayback';
import { HomeHero } from './HomeHero';
import { HomeHub } from './HomeHub';
import { HomeTileMenu } from './HomeTileMenu';
import { HomeDiscoveryEmptyState, HomeDiscoveryErrorState, HomeDiscoveryLoadingState } from './homePanels';
import { getCollectionTiles } from './homeTiles';
import { PhoneHomeRail } from './PhoneHomeRail';
import { TvHomeRail } from './TvHomeRail';
import { type HomeTileHost, HomeTileHostContext } from './TvHomeTile';
import { useFeaturedDate } from './useFeaturedDate';
import { useHomeFocus } from './useHomeFocus';
import { useHomeLibrarySections } from './useHomeLibrarySections';
import { useHomeMenu } from './useHomeMenu';
import { useHomeRails } from './useHomeRails';

/** The first thing that people see: the pick of the day, and what they watch. */
export function HomeDashboard({ isActive = true, ...props }: HomeDashboardProps) {
  return <Dashboard {...props} playback={useHomePlayback(isActive)} />;
}

/** Apart from what plays: it lies below the player, and a change of channel must not wait for it to be drawn. */
const Dashboard = memo(function Dashboard({
  ref,
  isSidebarOpen = false,
  onTabSwitch,
  onPrimaryContentReady,
  playback,
}: HomeDashboardProps & { playback: HomePlayback }) {
  const { recentlyWatched, favorites } = useIPTVCollections();
  const sections = useHomeLibrarySections(recentlyWatched, favorites, useFeaturedDate());
  const rails = useHomeRails(sections);
  const { focus, rescue, getRefCallback, forgetReturnKey } = useHomeFocus(rails);
  const menu = useHomeMenu(rescue.comeBack);
  const coveredBelow = useMiniPlayerReach();
  const paddingBottom = spacing.xxl + coveredBelow;

  const { featured, isLoading, hasLoadError, counts } = sections;
  const isEmpty = counts.channels + counts.movies + counts.series === 0;
  const panel = isEmpty && (isLoading ? 'loading' : hasLoadError ? 'error' : null);
  const hasHero = featured !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these brings another primary element
  useEffect(() => {
    if (focus.primary.current) onPrimaryContentReady?.();
  }, [focus, panel, hasHero, onPrimaryContentReady]);
  useImperativeHandle(ref, () => ({
    isDataReady: () => !isLoading,
    focusPrimaryContent: () => focus.focusPrimary(),
    restoreReturnTarget() {
      const hasFocused = focus.restore(rails, hasHero);
      if (hasFocused) forgetReturnKey();
      return hasFocused;
    },
    isModalOpen: () => menu.target !== null,
    closeTransientUi() {
      if (menu.target) menu.close();
      return menu.target !== null;
    },
    handleBack: () => false,
  }));

  const { open } = menu;
  const host = useMemo<HomeTileHost>(
    () => ({ focus, getRefCallback, press: playback.pressTile, openMenu: open }),
    [focus, getRefCallback, playback, open],
  );
  const inFrame = (content: ReactNode) => (
    <TVFocusGuideView
      onFocusCapture={rescue.onFocusCapture}
      onFocusLeave={rescue.onFocusLeave}
      style={styles.page}
    >
      {content}
    </TVFocusGuideView>
  );
  if (panel === 'loading') return inFrame(<HomeDiscoveryLoadingState />);
  if (panel === 'error') {
    return inFrame(<HomeDiscoveryErrorState onRetry={sections.reload} retryRef={focus.primary} />);
  }

  const hero = (
    <HomeHero
      featured={featured}
      isSidebarOpen={isSidebarOpen}
      onDetails={() => featured && playback.openFeaturedDetails(featured)}
      onPlay={() => featured && playback.playFeatured(featured)}
      playRef={focus.primary}
    />
  );
  if (!isTV) {
    return (
      <ScrollView
        contentContainerStyle={{ paddingBottom }}
        showsVerticalScrollIndicator={false}
        style={styles.page}
      >
        {hero}
        {rails.map((rail) => (
          <PhoneHomeRail key={rail.id} {...rail} onPress={playback.pressTile} onSeeAll={onTabSwitch} />
        ))}
        {isEmpty && <HomeDiscoveryEmptyState />}
      </ScrollView>
    );
  }
  const hub = (
    <HomeHub
      counts={isEmpty ? null : counts}
      firstRef={hasHero ? undefined : focus.primary}
      onTabSwitch={onTabSwitch}
    />
  );
  return inFrame(
    <HomeTileHostContext value={host}>
      <ScrollView
        ref={focus.scroller}
        contentContainerStyle={{ paddingBottom }}
        showsVerticalScrollIndicator={false}
        style={[styles.page, styles.tvPage, { scrollPaddingBottom: ROOM_AT_EDGES + coveredBelow }]}
      >
        {/* Its buttons stand at its foot, and the whole of it is wanted. */}
        <View onFocusCapture={() => focus.scrollTo(0)}>{hero}</View>
        <LivePrograms tiles={getCollectionTiles(rails)}>
          {rails.map((rail) => (
            <TvHomeRail key={rail.id} {...rail} onSeeAll={onTabSwitch} />
          ))}
        </LivePrograms>
        {isEmpty ? <HomeDiscoveryEmptyState retryRef={focus.primary}>{hub}</HomeDiscoveryEmptyState> : hub}
      </ScrollView>
      {menu.target && (
        <HomeTileMenu
          dropFromRails={sections.drop}
          onClose={menu.close}
          playback={playback}
          tile={menu.target.tile}
        />
      )}
    </HomeTileHostContext>,
  );
});

function useHomePlayback(isActive: boolean): HomePlayback {
  const services = useEntryPlaybackServices(isActive);
  return useMemo(() => createHomePlayback(services), [services]);
}

/** The title of a rail shows together with its tiles. */
const ROOM_AT_EDGES = 56;
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: settingsPalette.background },
  tvPage: { scrollPadding: ROOM_AT_EDGES },
});
