/*
 * Draws the on-screen digit pad for the television form and reports presses through two callbacks.
 * It holds no digits itself, so the caller decides which field a press fills and where the focus
 * goes.
 */
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { colors } from '../../../core/theme/colors';
import { radii, spacing, typography } from '../../../core/theme/designTokens';
import { TVPressable } from '../../../tv/tiles/TVPressable';
import { MaterialIcon, StyleSheet, Text, type TvElement, View } from '../../../ui/ui';

/**
 * The empty string is a gap as large as a key, which keeps "0" in the middle column under "8".
 * "delete" is both the React key and the value that the press handler compares against.
 */
const ROWS = [
  ['1', '2', '3'],
  ['4', '5', '6'],
  ['7', '8', '9'],
  ['', '0', 'delete'],
];

interface PinKeypadProps {
  /** Of the key "1". */
  firstKeyRef?: Ref<TvElement>;
  onDigit(digit: string): void;
  /**
   * Called without arguments on purpose. Passed directly as `onPress`, `TvPinForm`'s handler would
   * take the press event for its `isFollowed` flag and move the focus off the keypad.
   */
  onDelete(): void;
}

export function PinKeypad({ firstKeyRef, onDigit, onDelete }: PinKeypadProps) {
  const { t } = useTranslation();
  return (
    <View style={styles.keypad}>
      {ROWS.map((keys) => (
        <View key={keys.join()} style={styles.row}>
          {keys.map((key) =>
            key ? (
              <TVPressable
                key={key}
                ref={key === '1' ? firstKeyRef : undefined}
                accessibilityLabel={key === 'delete' ? t('delete') : key}
                accessibilityRole="button"
                onPress={() => (key === 'delete' ? onDelete() : onDigit(key))}
                style={[styles.place, styles.key]}
              >
                {key === 'delete' ? (
                  <MaterialIcon color={colors.text} name="backspace" size={20} />
                ) : (
                  <Text style={styles.digit}>{key}</Text>
                )}
              </TVPressable>
            ) : (
              <View key={key} style={styles.place} />
            ),
          )}
        </View>
      ))}
    </View>
  );
}

/**
 * `place` alone sizes keys and gap alike, so the columns stay aligned.
 */
const styles = StyleSheet.create({
  keypad: { gap: spacing.sm },
  row: { flexDirection: 'row', gap: spacing.sm },
  place: { width: 76, height: 52 },
  key: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    backgroundColor: colors.elevated,
  },
  digit: { ...typography.title, color: colors.text },
});
