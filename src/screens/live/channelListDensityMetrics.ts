import { focus } from '../../core/theme/designTokens';
import type { TvPlatformMetrics } from '../../tv/tokens/tvPlatformMetrics';

/** Layout units. */
export interface ChannelListDensityMetrics {
  categoryRowHeight: number;
  /** The pitch of the rows, which are never measured. */
  channelRowHeight: number;
  channelPaddingVertical: number;
  logoWidth: number;
  logoHeight: number;
}

/** Name, programme and its times. */
const TV_CONTENT_HEIGHT = 66;
const PROVIDER_HEIGHT = 22;

export function resolveChannelListDensityMetrics(options: {
  isTV: boolean;
  densityRowHeight: number;
  tvMetrics: Pick<TvPlatformMetrics, 'densityProfile' | 'layout' | 'tile'>;
  showProviderBadge: boolean;
}): ChannelListDensityMetrics {
  const { isTV, densityRowHeight, tvMetrics, showProviderBadge } = options;
  if (!isTV) {
    return {
      categoryRowHeight: densityRowHeight,
      channelRowHeight: densityRowHeight,
      channelPaddingVertical: 8,
      logoWidth: 42,
      logoHeight: 30,
    };
  }
  const { densityProfile, layout, tile } = tvMetrics;
  const padding = Math.min(8, Math.max(3, layout.contentGutter - 5));
  const content = TV_CONTENT_HEIGHT + (showProviderBadge ? PROVIDER_HEIGHT : 0);
  const isCompact = densityProfile === 'androidTvCompact';
  return {
    categoryRowHeight: tile.categoryHeight,
    channelRowHeight: Math.max(tile.channelHeight, content + 2 * padding + 2 * focus.ringWidth),
    channelPaddingVertical: padding,
    logoWidth: isCompact ? 36 : 42,
    logoHeight: isCompact ? 24 : 28,
  };
}
