/*
 * Draws a small rounded label with an optional icon. The tone picks text, fill and border colours
 * from one table, and without a tone the muted default applies.
 */
import type { ReactNode } from 'react';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { StyleSheet, Text, View } from '../../ui/ui';

interface MetadataPillProps {
  label: string;
  icon?: ReactNode;
  tone?: 'accent' | 'warning' | 'default';
}

/** One fact of a title. */
export function MetadataPill({ label, icon, tone = 'default' }: MetadataPillProps) {
  const { accent } = useTheme();
  // Built on each render because the accent comes from the theme and can change. All three looks
  // are made and one is picked, so a new tone needs its entry here as well as in the props.
  const look = {
    accent: { color: accent, fill: withAlpha(accent, 0.14), border: withAlpha(accent, 0.32) },
    warning: {
      color: colors.warning,
      fill: colors.warningSoft,
      border: withAlpha(colors.warning, 0.34),
    },
    default: { color: colors.textDim, fill: colors.overlayControlSoft, border: colors.borderSoft },
  }[tone];
  return (
    <View style={[styles.pill, { backgroundColor: look.fill, borderColor: look.border }]}>
      {icon}
      <Text numberOfLines={1} style={[styles.label, { color: look.color }]}>
        {label}
      </Text>
    </View>
  );
}

/**
 * alignSelf keeps the pill to the width of its content, even in a column that stretches its
 * children.
 */
const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    minHeight: 30,
    gap: spacing.xs,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderWidth: 1,
    borderRadius: radii.pill,
  },
  label: { ...typography.caption, fontWeight: '800' },
});
