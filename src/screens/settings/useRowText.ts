import { isTV } from '../../core/device/runtimePlatform';
import { typography } from '../../core/theme/designTokens';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';

/** How large the titles of rows and cards are, and what stands below them. */
export function useRowText() {
  const { typography: sizes } = useTvPlatformMetrics();
  return isTV
    ? { title: textSize(sizes.bodyLarge), subtitle: textSize(sizes.description) }
    : { title: typography.subtitle, subtitle: typography.caption };
}
