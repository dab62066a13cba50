import { useMemo } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useWindowFacts } from '../../ui/ui';
import { type MediaCategoryMetrics, resolveMediaCategoryMetrics } from './mediaCategoryMetrics';

const PALETTE = {
  background: colors.bg as string,
  surface: colors.surfaceGlass as string,
  border: colors.borderSoft as string,
  text: colors.text as string,
  textDim: colors.textDim as string,
  textMuted: colors.textMuted as string,
  accentText: colors.bg as string,
};

/** What is missing comes from the theme. */
export type MediaCategoryPalette = Partial<typeof PALETTE & { accent: string; accentSoft: string }>;

/** Colours and measures of a category pane and its rows, with the caller's own before the usual ones. */
export function useMediaCategoryLook(given: {
  colors?: MediaCategoryPalette;
  metrics?: MediaCategoryMetrics;
}) {
  const { accent, accentSoft } = useTheme();
  const { width } = useWindowFacts();
  const metrics = useMemo(
    () => given.metrics ?? resolveMediaCategoryMetrics({ width, isTV }),
    [given.metrics, width],
  );
  return { palette: { ...PALETTE, accent, accentSoft, ...given.colors }, metrics };
}
