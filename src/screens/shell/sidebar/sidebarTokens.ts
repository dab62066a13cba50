import { isAppleTV } from '../../../core/device/runtimePlatform';
import { tvNavigation } from '../../../core/theme/layoutTokens';

const sizes = isAppleTV ? tvNavigation.apple : tvNavigation.android;

export const sidebarTokens = {
  ...sizes,
  /** From the edge of the screen to the icons, which stand in the middle of the closed sidebar and stay there. */
  iconInset: (sizes.collapsedWidth - sizes.iconSize) / 2,
};
