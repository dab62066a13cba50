import type { ReactNode } from 'react';
import { colors } from '../../core/theme/colors';
import { radii, spacing, surfaces, typography } from '../../core/theme/designTokens';
import { StyleSheet, Text, View } from '../../ui/ui';
import { useRowText } from './useRowText';

interface SettingsCardProps {
  title: string;
  subtitle?: string;
  warning?: string;
  /** Beside the title. */
  pill?: string;
  /** At the right end. */
  actions?: ReactNode;
  children: ReactNode;
}

/** Among the rows: a small form, or a notice. */
export function SettingsCard({ title, subtitle, warning, pill, actions, children }: SettingsCardProps) {
  const text = useRowText();
  return (
    <View style={styles.card}>
      <View style={styles.header}>
        <View style={styles.texts}>
          <Text style={[text.title, styles.title]}>{title}</Text>
          {subtitle && <Text style={[text.subtitle, styles.subtitle]}>{subtitle}</Text>}
          {warning && <Text style={[text.subtitle, styles.warning]}>{warning}</Text>}
        </View>
        {pill && <Text style={styles.pill}>{pill}</Text>}
      </View>
      {children}
      {actions && <View style={styles.actions}>{actions}</View>}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    gap: spacing.md,
    padding: spacing.lg,
    borderRadius: radii.md,
    ...surfaces.card,
  },
  header: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.md },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { color: colors.text, fontWeight: '700' },
  subtitle: { color: colors.textDim },
  warning: { color: colors.warning },
  pill: {
    ...typography.caption,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderRadius: radii.pill,
    color: colors.textDim,
    backgroundColor: colors.elevated,
  },
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: spacing.md },
});
