/*
 * Shows its children as one small, bold, dimmed text with a little room below, to stand above an
 * input.
 */
import type { ReactNode } from 'react';
import { colors } from '../core/theme/colors';
import { spacing, typography } from '../core/theme/designTokens';
import { StyleSheet, Text } from '../ui/ui';

export const FieldCaption = ({ children }: { children: ReactNode }) => (
  <Text style={styles.caption}>{children}</Text>
);

const styles = StyleSheet.create({
  caption: { ...typography.caption, marginBottom: spacing.xs, fontWeight: '700', color: colors.textDim },
});
