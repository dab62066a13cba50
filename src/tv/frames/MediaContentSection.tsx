/*
 * Lays out a box that grows to fill its parent and puts an optional one-line title bar above its
 * children. The caller may replace three of the colours, and the theme fills in the rest.
 */
import type { ReactNode } from 'react';
import { colors as themeColors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from '../../ui/ui';

export interface MediaContentSectionProps {
  title?: string;
  colors?: { surface?: string; border?: string; text?: string };
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

/** The area beside the categories, with or without a title. */
export function MediaContentSection({ title, colors = {}, style, children }: MediaContentSectionProps) {
  // Each default applies on its own: passing only `text` keeps the transparent surface and the
  // theme's border colour. The border belongs to the header, so without a title it has no effect.
  const {
    surface = themeColors.transparent,
    border = themeColors.borderSoft,
    text = themeColors.text,
  } = colors;
  return (
    <View style={[styles.section, { backgroundColor: surface }, style]}>
      {title ? (
        <View style={[styles.header, { borderBottomColor: border }]}>
          <Text numberOfLines={1} style={[styles.title, { color: text }]}>
            {title}
          </Text>
        </View>
      ) : null}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { flex: 1 },
  header: { minHeight: 44, justifyContent: 'center', paddingHorizontal: spacing.lg, borderBottomWidth: 1 },
  title: { ...typography.subtitle, letterSpacing: 0 },
});
