import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { ActivityIndicator, Modal, StyleSheet, View } from '../../ui/ui';

/** A layer of its own: what lies below would else keep the remote's focus and could be pressed again. */
export function SubmitScrim({ onBack }: { onBack?(): void }) {
  const { accent } = useTheme();
  return (
    <Modal transparent onRequestClose={onBack}>
      <View style={styles.scrim}>
        <View style={styles.plate}>
          <ActivityIndicator color={accent} size="large" />
        </View>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  scrim: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.scrim50 },
  // People go on reading what they have typed, around it and not through it.
  plate: { padding: spacing.xl, borderRadius: radii.lg, backgroundColor: colors.surface },
});
