import { focus, spacing, targets, typography } from './designTokens';

export const tvNavigation = {
  apple: { width: 280, collapsedWidth: 86, rowHeight: 64, labelSize: 22, iconSize: 28 },
  android: { width: 240, collapsedWidth: 76, rowHeight: 40, labelSize: 16, iconSize: 22 },
  providerPanelWidth: 420,
} as const;

/** Around what fills the whole of a television: some cut off what lies at the edge. */
export const tvScreenMargin = 40;

/** Of a screen with a title: that has room above it already. */
export const tvTitledScreen = {
  paddingLeft: tvScreenMargin,
  paddingRight: tvScreenMargin,
  paddingBottom: tvScreenMargin,
} as const;

export const playerLayout = {
  trackOptionMinHeight: { mobile: 54, androidTV: 46, tvOS: 70 },
  liveDrawerWidth: 410,
  infoBarHeight: { mobileLandscape: 160, mobilePortrait: 178, androidTV: 168, tvOS: 216 },
  controlBar: {
    outerGutter: spacing.xxl,
    timelineLabelFallbackWidth: 96,
    horizontalTimelineGap: spacing.xxl,
    minimumVerticalGap: spacing.md,
    contentPadding: spacing.sm,
    appleTV: {
      regularActionMinWidth: 54,
      regularActionMaxWidth: 54,
      focusedLabelHeight: 60,
      compactActionWidth: 54,
      actionGap: spacing.md,
    },
    androidTV: {
      regularActionMinWidth: 46,
      regularActionMaxWidth: 46,
      focusedLabelHeight: 48,
      compactActionWidth: 46,
      actionGap: spacing.sm + 2,
    },
  },
} as const;

export const miniPlayerLayout = {
  aspectRatio: 16 / 9,
  maxViewportFraction: 0.25,
  width: { mobile: 320, tv: 480 },
  margin: { mobile: spacing.lg, tv: spacing.xxxl },
  gap: spacing.sm,
  padding: spacing.sm,
  controlSize: { mobile: targets.mobile.minSize, tv: targets.tv.minHeight },
  iconSize: { mobile: spacing.xxl, tv: spacing.xxxl },
  focusRingWidth: focus.ringWidth,
} as const;

/** Channel list and guide on a TV. */
export const liveListLayout = {
  channelContentMinHeight: { appleTV: 88, androidTV: 66 },
  androidTVProviderBadgeHeight: 22,
  androidTVGuide: { toolbarHeight: 36, headerHeight: 32 },
  androidTVTypography: {
    channel: { fontSize: 16, lineHeight: 20 },
    program: { fontSize: 14, lineHeight: 18 },
    time: { fontSize: 11, lineHeight: 14 },
  },
  appleTVProviderBadgeHeight: 24,
  appleTVTypography: {
    channel: { fontSize: 24, lineHeight: 29 },
    program: { fontSize: 20, lineHeight: 25 },
    time: { fontSize: 16, lineHeight: 20 },
  },
  appleTVGuide: {
    rowHeight: 88,
    programBlockHeight: 68,
    channelColumnWidth: 320,
    pixelsPerMinute: 7,
    headerHeight: 56,
  },
} as const;

const mobileEpgText = { ...typography.caption, fontWeight: typography.subtitle.fontWeight } as const;

export const mobileEpgLayout = {
  channelWidth: 128,
  rowHeight: 88,
  headerHeight: targets.mobile.minSize,
  toolbarHeight: targets.mobile.minSize + spacing.xs,
  programHeight: 80,
  logo: { width: 40, height: 24 },
  preview: { minHeight: 52, channelWidth: 128, logoWidth: 32, logoHeight: 20 },
  landscape: { navigationHeight: targets.mobile.minSize, categoryMaxWidth: 180 },
  type: {
    channel: mobileEpgText,
    program: mobileEpgText,
    small: {
      fontSize: typography.eyebrow.fontSize,
      lineHeight: 14,
      fontWeight: typography.caption.fontWeight,
    },
  },
} as const;

export const librarySortLayout = {
  rowHeight: 72,
  gripWidth: targets.mobile.minSize,
  edgeSize: 56,
  maxScrollStep: 24,
  scrollInterval: 80,
} as const;

export const tvDialogLayout = { maxWidth: 960, maxViewportFraction: 0.9 } as const;

export const tvOverlayInfoLayout = { maxWidth: 480, maxViewportFraction: 0.5 } as const;

export const providerSyncLayout = {
  mobileMaxWidth: 760,
  tvMaxWidth: 1120,
  tvActionRowHeight: 76,
  tvCodeWidth: 360,
  tvKeyWidth: 132,
} as const;
