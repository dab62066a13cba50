/*
 * Lays out the home screen of a TV as a row: the sidebar, then a focus boundary with the header
 * and the active tab. The sidebar's expanded state decides which half owns the focus, and the
 * boundary closes its edges to match. The sidebar's props pass through whole; the layout reads
 * just a few of them for the header and the focus. The clock and the weather badge are components
 * of their own, so each follows its own hook without redrawing the tab.
 */
import type { ReactNode } from 'react';
import { isAndroidTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { spacing } from '../../core/theme/designTokens';
import { useMiniPlayerFocusEscape } from '../../state';
import { TvFocusBoundary } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, Text, useIsFocused, useWindowFacts, View } from '../../ui/ui';
import { WeatherBadge } from '../../weather/WeatherBadge';
import { HomeSidebar, type HomeSidebarProps } from './sidebar/HomeSidebar';
import { useClockLabel } from './useClockLabel';

export interface HomeTVLayoutProps extends HomeSidebarProps {
  /** Beside the clock. */
  refreshBanner: ReactNode;
  children: ReactNode;
}

/** The home screen on a TV: the sidebar, and beside it the active tab under its header. */
export function HomeTVLayout({ refreshBanner, children, ...sidebar }: HomeTVLayoutProps) {
  // The frame takes the top and bottom insets and the content the right one; the left inset is not
  // applied here.
  const { insets } = useWindowFacts();
  const isMiniPlayerShown = useMiniPlayerFocusEscape();
  const contentHasFocus = !sidebar.isSidebarExpanded;
  // With the sidebar collapsed and no mini player, all four edges hold the focus. Once the mini
  // player shows, right, up and down open so that focus can reach it, while left stays trapped.
  // With the sidebar expanded, no edge is trapped.
  const isClosed = contentHasFocus && !isMiniPlayerShown;
  return (
    <View style={[styles.frame, { paddingTop: insets.top, paddingBottom: insets.bottom }]}>
      <HomeSidebar {...sidebar} />
      <TvFocusBoundary
        autoFocus={contentHasFocus && isAndroidTV}
        style={[styles.content, { paddingRight: insets.right }]}
        trapFocusDown={isClosed}
        trapFocusLeft={contentHasFocus}
        trapFocusRight={isClosed}
        trapFocusUp={isClosed}
      >
        <HomeHeader
          providerName={sidebar.currentProfileName}
          title={sidebar.tabs.find(({ id }) => id === sidebar.activeTab)?.label}
        >
          {refreshBanner}
        </HomeHeader>
        <View style={styles.tab}>{children}</View>
      </TvFocusBoundary>
    </View>
  );
}

interface HomeHeaderProps {
  /**
   * Undefined when no tab has the active id, for instance 'epg', which the TV list leaves out; the
   * header then shows an empty title.
   */
  title?: string;
  providerName?: string;
  children: ReactNode;
}

function HomeHeader({ title = '', providerName, children }: HomeHeaderProps) {
  const { layout, typography } = useTvPlatformMetrics();
  return (
    <View
      style={[styles.header, { minHeight: layout.headerHeight, paddingHorizontal: layout.contentGutter }]}
      testID="home-content-header"
    >
      <View style={styles.names}>
        <Text numberOfLines={1} style={[styles.title, textSize(typography.headline)]}>
          {title}
        </Text>
        {providerName ? (
          <Text numberOfLines={1} style={[styles.provider, textSize(typography.bodyLarge)]}>
            {providerName}
          </Text>
        ) : null}
      </View>
      {children}
      <Clock fontSize={typography.bodyLarge} />
    </View>
  );
}

/** Not while another screen covers this one. */
export function HomeWeather() {
  // The hook is the left operand, so it runs on every render. When it gives false the badge is
  // unmounted, not just hidden.
  return (
    useIsFocused() && (
      <WeatherBadge
        color={settingsPalette.textSecondary}
        secondaryColor={settingsPalette.textMuted}
        testIDPrefix="home-weather"
      />
    )
  );
}

/** By itself, so that a new minute draws nothing else. */
function Clock({ fontSize }: { fontSize: number }) {
  const label = useClockLabel();
  return (
    <Text style={[styles.clock, textSize(fontSize)]} testID="home-clock">
      {label}
    </Text>
  );
}

/**
 * The zero minimum sizes let flex children shrink below their content, so a long title is cut to
 * one line and does not push the banner and clock out. Tabular digits keep the clock's width
 * steady as the time changes.
 */
const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: 'row', backgroundColor: settingsPalette.background },
  content: { flex: 1, minWidth: 0 },
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.lg },
  names: { flex: 1, minWidth: 0 },
  title: { color: settingsPalette.text, fontWeight: '800', textTransform: 'capitalize' },
  provider: { color: settingsPalette.textSecondary, fontWeight: '600' },
  clock: { color: settingsPalette.textSecondary, fontWeight: '600', fontVariant: ['tabular-nums'] },
  tab: { flex: 1, minHeight: 0 },
});
