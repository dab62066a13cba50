import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { providerSyncLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { SettingsTextInput } from '../../tv/kit';
import { StyleSheet, useDigitKeys, View } from '../../ui/ui';
import { useProviderSyncControls } from './ProviderSyncControlsContext';
import { formatProviderSyncPairingInput, PAIRING_CODE_LENGTH } from './pairingCode';
import { SyncButton } from './SyncButton';
import type { ProviderSyncScreenModel } from './useProviderSyncScreenModel';

const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9] as const;

/** Where the code is typed that another device shows. */
export function CodeEntry({ model }: { model: ProviderSyncScreenModel }) {
  const { controller, translate } = model;
  const { accent } = useTheme();
  const { controlProps, want } = useProviderSyncControls();
  const { ref, disabled: _, ...field } = controlProps('pair-input');
  const typeDigit = (digit: string) => {
    controller.appendPairingDigit(digit);
    // OK on the field would bring up the keyboard.
    if (model.pairingInput.length >= PAIRING_CODE_LENGTH - 1) want('pair-approve');
  };
  useDigitKeys(model.pairingInput === '', typeDigit, controller.removePairingDigit);
  const approve = () => {
    // It is there throughout, and the place to go on from when the code was wrong.
    want('pair-input');
    void controller.approvePairing();
  };
  return (
    <View style={styles.entry}>
      <SettingsTextInput
        {...field}
        accessibilityLabel={translate('providerSync.pairing.inputA11y')}
        backgroundColor={colors.sunken}
        borderColor={colors.border}
        focusedBorderColor={accent}
        inputMode="numeric"
        keyboardType="number-pad"
        // With the blank in the middle.
        maxLength={PAIRING_CODE_LENGTH + 1}
        onChangeText={controller.setPairingInput}
        onSubmitEditing={approve}
        placeholder={translate('providerSync.pairing.inputPlaceholder')}
        placeholderTextColor={colors.textMuted}
        style={styles.field}
        surface="app"
        textColor={colors.text}
        tvFocusTargetRef={ref}
        value={formatProviderSyncPairingInput(model.pairingInput)}
      />
      <View style={styles.keypad}>
        {DIGITS.map((digit) => (
          <Digit key={digit} digit={digit} onPress={controller.appendPairingDigit} />
        ))}
        <SyncButton
          fullWidth={false}
          icon="backspace"
          id="pair-backspace"
          label={translate('providerSync.pairing.backspace')}
          onPress={controller.removePairingDigit}
          style={styles.key}
        />
        <Digit digit={0} onPress={controller.appendPairingDigit} />
        <SyncButton
          fullWidth={false}
          id="pair-approve"
          label={translate('providerSync.pairing.approve')}
          onPress={approve}
          style={styles.key}
          // A phone has less room for it.
          textStyle={!isTV && typography.caption}
          variant="primary"
        />
      </View>
    </View>
  );
}

interface DigitProps {
  digit: 0 | (typeof DIGITS)[number];
  onPress(digit: string): void;
}

const Digit = ({ digit, onPress }: DigitProps) => (
  <SyncButton
    fullWidth={false}
    id={`pair-digit-${digit}`}
    label={String(digit)}
    onPress={() => onPress(String(digit))}
    style={styles.key}
    textStyle={typography.title}
  />
);

const { tvKeyWidth, tvCodeWidth } = providerSyncLayout;
const KEYPAD_WIDTH = 3 * tvKeyWidth + 2 * spacing.sm;

const styles = StyleSheet.create({
  entry: { alignItems: 'center', gap: spacing.md },
  field: { ...typography.title, width: tvCodeWidth, maxWidth: '100%', marginBottom: 0, textAlign: 'center' },
  keypad: {
    width: KEYPAD_WIDTH,
    maxWidth: '100%',
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: spacing.sm,
  },
  key: {
    // Three to a row, also where the window is narrower than they would like.
    width: `calc((100% - ${2 * spacing.sm}px) / 3)` as '33%',
    minHeight: 52,
    paddingHorizontal: spacing.xs,
  },
});
