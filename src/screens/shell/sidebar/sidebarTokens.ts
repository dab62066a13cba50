import { isAppleTV } from '../../../core/device/runtimePlatform';
import { tvNavigation } from '../../../core/theme/layoutTokens';

export const sidebarTokens = isAppleTV ? tvNavigation.apple : tvNavigation.android;
