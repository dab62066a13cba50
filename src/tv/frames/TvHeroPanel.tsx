/*
 * Draws a bordered panel with a meta line, the title, a subtitle and then the caller's children.
 * Sizes and colours come from the fixed TV theme and not from the platform metrics, so the whole
 * stylesheet can be built once at load.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from '../../ui/ui';
import { OptionalText } from '../tiles/OptionalText';
import { textSize } from '../tokens/textSize';
import { tvMetroTheme } from '../tokens/tvMetroTheme';

const { colors, layout, spacing, typography } = tvMetroTheme;

export interface TvHeroPanelProps {
  title: string;
  subtitle?: string;
  meta?: string;
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** A panel that tells what a screen is about. */
export function TvHeroPanel({ title, subtitle, meta, children, style }: TvHeroPanelProps) {
  return (
    <View style={[styles.panel, style]}>
      <OptionalText numberOfLines={1} style={styles.meta}>
        {meta}
      </OptionalText>
      <Text numberOfLines={2} style={styles.title}>
        {title}
      </Text>
      <OptionalText numberOfLines={3} style={styles.subtitle}>
        {subtitle}
      </OptionalText>
      {children}
    </View>
  );
}

/**
 * The subtitle shares the meta line's font size but sets a line height of its own: at 22 each, its
 * three lines take up to 66. Meta and title get their measures from `textSize` instead.
 */
const styles = StyleSheet.create({
  panel: {
    padding: spacing.lg,
    borderRadius: layout.panelRadius,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: colors.backgroundRaised,
  },
  meta: { ...textSize(typography.meta), marginBottom: spacing.xs, color: colors.accent, fontWeight: '800' },
  title: { ...textSize(typography.title), color: colors.text, fontWeight: '900' },
  subtitle: {
    marginTop: spacing.sm,
    color: colors.textMuted,
    fontSize: typography.meta,
    fontWeight: '600',
    lineHeight: 22,
  },
});
