import { liveListLayout } from '../../../core/theme/layoutTokens';

interface TypeSize {
  fontSize: number;
  lineHeight: number;
}

export interface GuideSizes {
  pixelsPerMinute: number;
  channelWidth: number;
  rowHeight: number;
  blockHeight: number;
  headerHeight: number;
  toolbarHeight: number;
  logo: { width: number; height: number };
  channel: TypeSize;
  title: TypeSize;
  time: TypeSize;
  /** A block shows its title, its times and the mark of the archive only when it is at least this wide. */
  widthFor: { title: number; time: number; catchup: number };
}

const COMPACT: GuideSizes = {
  pixelsPerMinute: 4,
  channelWidth: 190,
  rowHeight: 58,
  blockHeight: 44,
  ...liveListLayout.androidTVGuide,
  logo: { width: 52, height: 32 },
  channel: { fontSize: 12, lineHeight: 15 },
  title: { fontSize: 10, lineHeight: 14 },
  time: { fontSize: 9, lineHeight: 12 },
  widthFor: { title: 88, time: 58, catchup: 96 },
};

const LARGE: GuideSizes = {
  pixelsPerMinute: liveListLayout.appleTVGuide.pixelsPerMinute,
  channelWidth: liveListLayout.appleTVGuide.channelColumnWidth,
  rowHeight: liveListLayout.appleTVGuide.rowHeight,
  blockHeight: liveListLayout.appleTVGuide.programBlockHeight,
  headerHeight: 48,
  toolbarHeight: 52,
  logo: { width: 64, height: 42 },
  channel: { fontSize: 24, lineHeight: 29 },
  title: { fontSize: 20, lineHeight: 24 },
  time: { fontSize: 16, lineHeight: 19 },
  widthFor: { title: 128, time: 78, catchup: 128 },
};

/** Held in the hand: as narrow as on a small television, with letters that can be read and buttons that can be met. */
const PHONE: GuideSizes = {
  ...COMPACT,
  toolbarHeight: 48,
  title: { fontSize: 12, lineHeight: 15 },
  time: { fontSize: 12, lineHeight: 15 },
};

const NARROWEST_LARGE = { tv: 1280, mobile: 600 };

export function resolveGuideSizes({ isTV, width }: { isTV: boolean; width: number }): GuideSizes {
  if (isTV) return width < NARROWEST_LARGE.tv ? COMPACT : LARGE;
  return width < NARROWEST_LARGE.mobile ? PHONE : LARGE;
}
