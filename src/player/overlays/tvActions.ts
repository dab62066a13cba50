import { isAppleTV } from '../../core/device/runtimePlatform';
import { playerLayout } from '../../core/theme/layoutTokens';

const { appleTV, androidTV } = playerLayout.controlBar;

/** The sizes of a television's row of actions. */
export const tvActions = isAppleTV ? appleTV : androidTV;
