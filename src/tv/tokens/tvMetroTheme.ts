/*
 * Gathers colours, overlay colours, spacing and sizes into one object for television styles.
 * Colours and spacing are base tokens under names of its own, while the sizes come from the
 * platform metrics; `rail` and `hero` repeat some of the layout sizes under shorter names. The
 * names of the spacing steps are shifted, so `spacing.sm` here is the base `spacing.md`, and the
 * two scales cannot be swapped for each other.
 */
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { tvPlatformMetrics } from './tvPlatformMetrics';

/**
 * Read once, when the module loads. Styles and default sizes built from these values keep them
 * when the window changes later, so a component that mixes them with the hook's values can end up
 * with two densities.
 */
const { layout, tile, typography, focus } = tvPlatformMetrics;

/** Constant, for styles that are built once. What must follow the window reads `useTvPlatformMetrics`. */
export const tvMetroTheme = {
  colors: {
    background: colors.bg,
    backgroundRaised: colors.sunken,
    surface: colors.surface,
    surfaceGlass: colors.surfaceGlass,
    surfaceHero: colors.surfaceHero,
    surfaceAlt: colors.sunken,
    elevated: colors.elevated,
    tile: colors.elevated,
    tileFocused: colors.accentSoft,
    border: colors.border,
    borderSoft: colors.borderSoft,
    borderStrong: colors.borderStrong,
    borderFocusSoft: colors.borderFocusSoft,
    text: colors.text,
    textDim: colors.textDim,
    textMuted: colors.textMuted,
    accent: colors.accent,
    live: colors.live,
    success: colors.success,
    warning: colors.warning,
    danger: colors.danger,
    heroStart: colors.gradientHeroStart,
    heroEnd: colors.gradientHeroEnd,
    scrim: colors.scrim80,
  },
  overlay: {
    scrim: colors.overlayScrim,
    panel: colors.overlayPanel,
    panelSoft: colors.overlayPanelSoft,
    panelStrong: colors.overlayPanelStrong,
    control: colors.overlayControl,
    controlActive: colors.overlayControlActive,
    controlSoft: colors.overlayControlSoft,
    border: colors.overlayBorder,
    borderSoft: colors.overlayBorderSoft,
    borderStrong: colors.overlayBorderStrong,
    text: colors.overlayText,
    textSoft: colors.overlayTextSoft,
    textMuted: colors.overlayTextMuted,
  },
  // One step coarser than the base scale: a TV is seen from across the room.
  spacing: { xs: spacing.sm, sm: spacing.md, md: spacing.xl, lg: spacing.xxxl, xl: spacing.huge },
  layout,
  rail: {
    width: layout.railWidth,
    collapsedWidth: layout.collapsedRailWidth,
    gap: spacing.lg,
    sectionGap: spacing.xxl,
    headerHeight: layout.headerHeight,
  },
  hero: {
    height: layout.heroHeight,
    compactHeight: layout.compactHeroHeight,
    maxTextWidth: 680,
    backdropAspectRatio: 16 / 9,
    scrimColor: colors.scrim80,
  },
  tile,
  typography,
  focus,
} as const;
