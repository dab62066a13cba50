import { withAlpha } from '../theme/colorContrast';
import { ACCENT_CHOICES } from '../theme/colors';

const accent = ACCENT_CHOICES[0].value;

/**
 * A second, smaller palette, for the home screen's frame, its dashboard, live tab and menus. Its names mean other
 * colours than those of the theme, which everything else takes.
 */
export const settingsPalette = {
  background: '#0F0F13',
  card: '#1A1A24',
  surface: '#16161F',
  surfaceSecondary: '#20202E',
  divider: '#2A2A3E',
  text: '#F0F0F2',
  textSecondary: '#9E9EB8',
  textMuted: '#878799',
  primary: accent,
  primaryLight: withAlpha(accent, 0.2),
  accent: '#2D4263',
  error: '#FF5252',
  success: '#69F0AE',
  warning: '#FFD740',
  border: '#2A2A3E',
} as const;
