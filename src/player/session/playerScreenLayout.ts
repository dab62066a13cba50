import { spacing, targets } from '../../core/theme/designTokens';
import { playerLayout } from '../../core/theme/layoutTokens';
import type { WindowFacts } from '../../ui/ui';

const NARROWEST_SIDE_RAIL = 700;
/** Of a phone's pause button, in the middle of the picture. */
export const CENTER_PAUSE = 68;
const TRACK_PANEL_HEIGHT = { least: 160, most: 460 };

/** Where the parts of the overlay lie in this window. */
export function getPlayerScreenLayout(isTV: boolean, { width, height, insets }: WindowFacts) {
  const { infoBarHeight } = playerLayout;
  const phoneBar = width > height ? infoBarHeight.mobileLandscape : infoBarHeight.mobilePortrait;
  const barHeight = (isTV ? infoBarHeight.androidTV : phoneBar) + insets.bottom;
  const side = (inset: number) => (isTV ? Math.max(spacing.xl, inset + spacing.xl) : spacing.xl);
  const panelHeight = Math.min(TRACK_PANEL_HEIGHT.most, height - barHeight - spacing.xxxl);
  const lowestCenter = height - barHeight - 2 * spacing.md - targets.mobile.minSize - CENTER_PAUSE / 2;
  return {
    /** Where a phone shows the pause button, and before the first picture that it is waited for. */
    centerY: Math.min(height / 2, lowestCenter),
    paddingTop: Math.max(spacing.xl, insets.top + spacing.sm),
    paddingLeft: side(insets.left),
    paddingRight: side(insets.right),
    infoBarHeight: barHeight,
    hasSideActionRail: !isTV && height >= width && width >= NARROWEST_SIDE_RAIL,
    trackPanelMaxHeight: Math.max(TRACK_PANEL_HEIGHT.least, panelHeight),
  };
}

export type PlayerScreenLayout = ReturnType<typeof getPlayerScreenLayout>;
