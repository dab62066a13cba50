import { withAlpha } from '../../core/theme/colorContrast';
import type { ViewStyle } from '../../ui/ui';

interface Glow {
  shadowOpacity: number;
  shadowRadius: number;
  shadowOffset: { width: number; height: number };
}

/** The light around a focused element. Televisions go without: it costs them frames. */
export function glowStyle(color: string, { shadowOpacity, shadowRadius, shadowOffset }: Glow): ViewStyle {
  const { width, height } = shadowOffset;
  return { boxShadow: `${width}px ${height}px ${shadowRadius}px ${withAlpha(color, shadowOpacity)}` };
}
