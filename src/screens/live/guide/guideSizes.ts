import { liveListLayout } from '../../../core/theme/layoutTokens';
import type { TvDensityProfile } from '../../../tv/tokens/tvDensityTables';

interface TypeSize {
  fontSize: number;
  lineHeight: number;
}

interface Size {
  width: number;
  height: number;
}

export interface GuideSizes {
  pixelsPerMinute: number;
  channelWidth: number;
  rowHeight: number;
  blockHeight: number;
  headerHeight: number;
  toolbarHeight: number;
  /** Of the bar that describes the channel with the focus. */
  previewHeight: number;
  previewLogo: Size;
  logo: Size;
  /** Of the buttons, the hours and the bar above the rows. */
  label: TypeSize;
  channel: TypeSize;
  title: TypeSize;
  time: TypeSize;
  /** A block shows its title, its times and the mark of the archive only when it is at least this wide. */
  widthFor: { title: number; time: number; catchup: number };
}

/** On a television, whose picture counts as 540 lines. */
const TELEVISION: GuideSizes = {
  pixelsPerMinute: 4,
  channelWidth: 190,
  rowHeight: 58,
  blockHeight: 44,
  ...liveListLayout.androidTVGuide,
  previewHeight: 50,
  previewLogo: { width: 30, height: 20 },
  logo: { width: 52, height: 32 },
  label: { fontSize: 12, lineHeight: 15 },
  channel: { fontSize: 12, lineHeight: 15 },
  title: { fontSize: 10, lineHeight: 14 },
  time: { fontSize: 9, lineHeight: 12 },
  widthFor: { title: 88, time: 58, catchup: 96 },
};

/** The same in a window on a desk, which has more lines: a third larger, as the rest of the tab is there. */
const DESK: GuideSizes = {
  pixelsPerMinute: 5,
  channelWidth: 250,
  rowHeight: 72,
  blockHeight: 56,
  headerHeight: 38,
  toolbarHeight: 46,
  previewHeight: 62,
  previewLogo: { width: 40, height: 26 },
  logo: { width: 64, height: 40 },
  label: liveListLayout.androidTVTypography.channel,
  channel: liveListLayout.androidTVTypography.channel,
  title: liveListLayout.androidTVTypography.program,
  time: { fontSize: 12, lineHeight: 15 },
  widthFor: { title: 112, time: 78, catchup: 124 },
};

/** A tablet, and an Apple TV. */
const LARGE: GuideSizes = {
  pixelsPerMinute: liveListLayout.appleTVGuide.pixelsPerMinute,
  channelWidth: liveListLayout.appleTVGuide.channelColumnWidth,
  rowHeight: liveListLayout.appleTVGuide.rowHeight,
  blockHeight: liveListLayout.appleTVGuide.programBlockHeight,
  headerHeight: 48,
  toolbarHeight: 52,
  previewHeight: 70,
  previewLogo: { width: 50, height: 30 },
  logo: { width: 64, height: 42 },
  label: { fontSize: 18, lineHeight: 23 },
  channel: { fontSize: 24, lineHeight: 29 },
  title: { fontSize: 20, lineHeight: 24 },
  time: { fontSize: 16, lineHeight: 19 },
  widthFor: { title: 128, time: 78, catchup: 128 },
};

/** As narrow as on a television, with letters that can be read and buttons that a finger meets. */
const PHONE: GuideSizes = {
  ...TELEVISION,
  toolbarHeight: 48,
  title: { fontSize: 12, lineHeight: 15 },
  time: { fontSize: 12, lineHeight: 15 },
};

const TELEVISIONS: Record<TvDensityProfile, GuideSizes> = {
  androidTvCompact: TELEVISION,
  androidTvStandard: DESK,
  appleTv: LARGE,
};

const SMALLEST_TABLET = 600;

export function resolveGuideSizes(window: {
  isTV: boolean;
  densityProfile: TvDensityProfile;
  width: number;
  height: number;
}): GuideSizes {
  if (window.isTV) return TELEVISIONS[window.densityProfile];
  // A phone on its side is wide, but has no room for large rows.
  return Math.min(window.width, window.height) < SMALLEST_TABLET ? PHONE : LARGE;
}
