/*
 * Turns the kind of device and a window into one record of layout, tile, focus and text sizes. The
 * density profile is resolved first and picks from three tables, while the focus look depends on
 * the device alone. A record without a window is built as the module loads; on Android TV it is
 * the compact one, because both lengths are unknown.
 */
import { isAndroidTV as deviceIsAndroidTV } from '../../core/device/runtimePlatform';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { focus, motion } from '../../core/theme/designTokens';
import { LAYOUT, pickDensity, TILE, type TvDensityProfile, TYPE_SIZES } from './tvDensityTables';

export interface TvWindow {
  width?: number;
  height?: number;
  fontScale?: number;
  pixelRatio?: number;
}

/**
 * Zero, negative, infinite and NaN lengths count as unknown, like a missing one.
 */
const isLength = (value: number | undefined): value is number =>
  value !== undefined && Number.isFinite(value) && value > 0;

/** Televisions that are small, or of which the size is not known yet, get the compact layout. */
export function resolveTvDensityProfile(
  options: { isAndroidTV: boolean } & Pick<TvWindow, 'width' | 'height'>,
): TvDensityProfile {
  const { isAndroidTV, width, height } = options;
  if (!isAndroidTV) return 'appleTv';
  // Both limits are strict: 1280 by 720 is standard, 960 by 540 is compact, and so is 1280 by 620.
  const isRoomy = isLength(width) && isLength(height) && width > 1100 && Math.min(width, height) > 620;
  return isRoomy ? 'androidTvStandard' : 'androidTvCompact';
}

const FOCUS = {
  ringColor: focus.ringColor,
  ringColorSoft: colors.accentRing,
  glowColor: colors.accent,
  duration: motion.focus.in.duration,
};

const APPLE_TV_FOCUS = {
  ...FOCUS,
  ringWidth: focus.ringWidth as number,
  glowOpacity: 0.35,
  glowBackground: withAlpha(colors.accent, 0.16),
  scale: focus.scale as number,
  focusedScale: focus.scale as number,
  listScale: 1.02,
};

/**
 * Typed after the Apple record, so a key added there must be added here; the casts to number there
 * let other sizes fit.
 */
const ANDROID_TV_FOCUS: typeof APPLE_TV_FOCUS = {
  ...FOCUS,
  ringWidth: 2,
  glowOpacity: 0,
  glowBackground: withAlpha(colors.accent, 0.1),
  scale: 1,
  focusedScale: 1,
  listScale: 1,
};

/** All sizes of the TV interface for one window. */
export function buildTvPlatformMetrics({ isAndroidTV, ...viewport }: { isAndroidTV: boolean } & TvWindow) {
  // Font scale and pixel ratio have no part in the choice; they are handed on in `viewport`.
  const densityProfile = resolveTvDensityProfile({ isAndroidTV, ...viewport });
  return {
    densityProfile,
    viewport,
    layout: pickDensity(LAYOUT, densityProfile),
    tile: pickDensity(TILE, densityProfile),
    focus: isAndroidTV ? ANDROID_TV_FOCUS : APPLE_TV_FOCUS,
    typography: pickDensity(TYPE_SIZES, densityProfile),
  };
}

export type TvPlatformMetrics = Readonly<ReturnType<typeof buildTvPlatformMetrics>>;

/** For styles that are built once, before there is a window. */
export const tvPlatformMetrics: TvPlatformMetrics = buildTvPlatformMetrics({
  isAndroidTV: deviceIsAndroidTV,
});
