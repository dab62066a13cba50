/*
 * Picks the sidebar tokens once, on import, by TV platform.
 */
import { isAppleTV } from '../../../../core/runtimePlatform';
import { tvNavigation } from '../../../../core/theme/layoutTokens';

export const sidebarTokens = isAppleTV ? tvNavigation.apple : tvNavigation.android;
