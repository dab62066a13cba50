/*
 * Draws one PIN field of the television form as a focusable row of boxes. It receives the code and
 * shows only how much of it is filled; the digits come from the keypad or the remote by way of the
 * form. Gaining the focus reports the field as active, which makes it the one that the delete key
 * empties. Its border stays accented while the focus is on the keypad, so the user can see where
 * the next deletion goes.
 */
import { type Ref, useMemo } from 'react';
import { colors } from '../../../core/theme/colors';
import { radii, spacing, typography } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { PIN_CODE_LENGTH } from '../../../state/parental/pinRules';
import { TVPressable } from '../../../tv/tiles/TVPressable';
import { focusOutline, StyleSheet, Text, type TvElement, type TvFocusProps, View } from '../../../ui/ui';

type TvPinFieldProps = Pick<TvFocusProps, 'nextFocusUp' | 'nextFocusDown'> & {
  ref?: Ref<TvElement>;
  label: string;
  code: string;
  isActive: boolean;
  isBusy: boolean;
  onActivate(): void;
};

/**
 * The indexes serve as positions to compare with the length of the code: with two digits entered,
 * boxes 0 and 1 are filled and 2 and 3 stay empty.
 */
const BOXES = Array.from({ length: PIN_CODE_LENGTH }, (_, index) => index);

/** Four boxes that the keypad fills; a text field would bring up the keyboard. */
export function TvPinField({ label, code, isActive, isBusy, onActivate, ...focusProps }: TvPinFieldProps) {
  const { accent, accentSoft } = useTheme();
  const look = useMemo(
    () => ({
      focused: focusOutline(accent),
      filled: { backgroundColor: accentSoft, borderColor: accent },
    }),
    [accent, accentSoft],
  );
  return (
    <TVPressable
      {...focusProps}
      accessibilityLabel={label}
      accessibilityRole="button"
      accessibilityValue={{ text: `${code.length}/${PIN_CODE_LENGTH}` }}
      onFocus={onActivate}
      onPress={onActivate}
      style={({ focused }) => [
        styles.field,
        isActive && { borderColor: accent },
        focused && look.focused,
        isBusy && styles.busy,
      ]}
    >
      <Text numberOfLines={1} style={styles.label}>
        {label}
      </Text>
      <View style={styles.boxes}>
        {BOXES.map((index) => (
          <View key={index} style={[styles.box, index < code.length && look.filled]}>
            <Text style={[styles.dot, { color: accent }]}>{index < code.length ? '•' : ''}</Text>
          </View>
        ))}
      </View>
    </TVPressable>
  );
}

/**
 * The border is 2 wide in every state and only changes colour, so activating a field does not
 * shift the layout.
 */
const styles = StyleSheet.create({
  field: {
    padding: spacing.sm,
    gap: spacing.xs,
    borderRadius: radii.md,
    borderWidth: 2,
    borderColor: colors.border,
    backgroundColor: colors.sunken,
  },
  busy: { opacity: 0.5 },
  label: { ...typography.caption, color: colors.textDim },
  boxes: { flexDirection: 'row', gap: spacing.sm },
  box: {
    flex: 1,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.sm,
    borderWidth: 1,
    borderColor: colors.borderStrong,
  },
  dot: { fontSize: 26, lineHeight: 30, fontWeight: '900' },
});
