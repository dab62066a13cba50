import { createContext, type ReactNode, useContext, useEffect } from 'react';
import { getReadableTextColor } from './colorContrast';
import { ACCENT_CHOICES, colors } from './colors';
import { density } from './designTokens';

const accent = ACCENT_CHOICES[0].value;

const theme = {
  accent,
  density: 'cozy',
  densityPreset: density.cozy,
  accentSoft: colors.accentSoft,
  accentRing: colors.accentRing,
  accentDeep: colors.accentDeep,
  accentText: getReadableTextColor(accent),
  accentDeepText: getReadableTextColor(colors.accentDeep),
} as const;

export type Theme = typeof theme;

const ThemeContext = createContext<Theme | null>(null);

export function ThemeProvider({ children, onReady }: { children: ReactNode; onReady?: () => void }) {
  useEffect(() => onReady?.(), [onReady]);
  return <ThemeContext value={theme}>{children}</ThemeContext>;
}

export function useTheme(): Theme {
  const value = useContext(ThemeContext);
  if (!value) throw new Error('useTheme must be used within a ThemeProvider');
  return value;
}
