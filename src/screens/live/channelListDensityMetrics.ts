/*
 * Works out the height, padding and logo size of a channel row for phones, Apple TV and Android
 * TV. As rows are not measured, the height has to leave room for everything in them, including the
 * provider's badge.
 */
import { focus } from '../../core/theme/designTokens';
import { liveListLayout } from '../../core/theme/layoutTokens';
import type { TvPlatformMetrics } from '../../tv/tokens/tvPlatformMetrics';

/** Layout units. */
export interface ChannelListDensityMetrics {
  /** The pitch of the rows, which are never measured. */
  channelRowHeight: number;
  channelPaddingVertical: number;
  logoWidth: number;
  logoHeight: number;
}

/** Between the rings of a row that has the focus: its name, the programme and its times. */
const heightAround = (content: number, padding: number) => content + 2 * padding + 2 * focus.ringWidth;

export function resolveChannelListDensityMetrics(options: {
  isTV: boolean;
  /**
   * The basis on phones and Apple TV; Android TV takes its tile height instead.
   */
  densityRowHeight: number;
  tvMetrics: Pick<TvPlatformMetrics, 'densityProfile' | 'layout' | 'tile'>;
  showProviderBadge: boolean;
}): ChannelListDensityMetrics {
  const { isTV, densityRowHeight, tvMetrics, showProviderBadge } = options;
  const { densityProfile, layout, tile } = tvMetrics;
  const { channelContentMinHeight, androidTVProviderBadgeHeight, appleTVProviderBadgeHeight } =
    liveListLayout;
  // The phone's row height is taken as given, with or without a badge.
  if (!isTV) {
    return {
      channelRowHeight: densityRowHeight,
      channelPaddingVertical: 8,
      logoWidth: 42,
      logoHeight: 30,
    };
  }
  // The larger of two heights wins. A density of 64 gives 76, but the content with its padding and
  // rings needs 114 even without a badge, so 114 it is.
  if (densityProfile === 'appleTv') {
    const content = channelContentMinHeight.appleTV + (showProviderBadge ? appleTVProviderBadgeHeight : 0);
    return {
      channelRowHeight: Math.max(densityRowHeight + 12, heightAround(content, 10)),
      channelPaddingVertical: 10,
      logoWidth: 80,
      logoHeight: 52,
    };
  }
  // Follows the gutter between 3 and 8: a gutter of 12 gives 7, one of 6 is raised to 3, one of 20
  // is held at 8.
  const padding = Math.min(8, Math.max(3, layout.contentGutter - 5));
  const content = channelContentMinHeight.androidTV + (showProviderBadge ? androidTVProviderBadgeHeight : 0);
  const isCompact = densityProfile === 'androidTvCompact';
  return {
    channelRowHeight: Math.max(tile.channelHeight, heightAround(content, padding)),
    channelPaddingVertical: padding,
    logoWidth: isCompact ? 36 : 42,
    logoHeight: isCompact ? 24 : 28,
  };
}
