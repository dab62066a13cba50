/*
 * Asks for a PIN in a modal and unlocks one channel with it. Digits come in by two ways, the text
 * field and the digit keys of a remote, and both pass through the same function, which cleans the
 * text and clears the last error. Submitting checks the length first, then waits for the parental
 * state to judge the code; a right one closes the overlay, a wrong one empties the field. The
 * parent opens and closes it by mounting and unmounting.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranslationKey } from '../../core/i18n/resources';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useIPTVParental } from '../../state';
import { isFourDigitPin, PIN_CODE_LENGTH, sanitizePinInput } from '../../state/parental/pinRules';
import type { ThemedTextInputElement } from '../../tv/frames/ThemedTextInput';
import { FocusableButton, SettingsTextInput } from '../../tv/kit';
import {
  MaterialIcon,
  Modal,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
  useDigitKeys,
  View,
} from '../../ui/ui';

interface UnlockOverlayProps {
  channelId: string;
  onClose(): void;
}

/** Asks for the PIN of a locked channel. It is open for as long as it is mounted. */
export const UnlockOverlay = (props: UnlockOverlayProps) => (
  <Modal animationType="fade" onRequestClose={props.onClose} transparent>
    <UnlockForm {...props} />
  </Modal>
);

/**
 * Holds the state of one attempt, so each opening starts with an empty code and no error.
 */
function UnlockForm({ channelId, onClose }: UnlockOverlayProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { pin, unlockChannel } = useIPTVParental();
  const [code, setCode] = useState('');
  // A translation key, not a text: it is translated while rendering and follows the language.
  const [error, setError] = useState<TranslationKey | null>(null);
  const field = useRef<ThemedTextInputElement>(null);
  const button = useRef<TvElement>(null);
  // Tells an answer that arrives late whether the form is still there. It is a ref because the
  // waiting function would see only the state of its own render.
  const isOpen = useRef(true);
  useEffect(() => {
    // Set again here, not just at the start: in development React's strict mode can run the
    // cleanup and then the effect once more, and the ref would stay false.
    isOpen.current = true;
    field.current?.focus?.();
    return () => {
      isOpen.current = false;
    };
  }, []);

  // Returns the cleaned code because the state changes only with the next render, and the digit
  // keys need the new value at once.
  const type = (text: string) => {
    const next = sanitizePinInput(text);
    setCode(next);
    setError(null);
    return next;
  };
  // With "123" entered, a 4 makes the code complete and moves the focus to the unlock button, so
  // the next OK submits it. Deleting takes off the last digit and does nothing to an empty code.
  useDigitKeys(
    code === '',
    // OK on the field would bring up the keyboard.
    (digit) => isFourDigitPin(type(code + digit)) && button.current?.focus?.(),
    () => type(code.slice(0, -1)),
  );
  // Without a PIN in the parental state nothing happens. An incomplete code such as "12" gets its
  // own error and is not sent to be checked.
  const unlock = async () => {
    if (!pin) return;
    if (!isFourDigitPin(code)) return setError('pin.error.exactDigits');
    const isRight = await unlockChannel(channelId, code);
    // The overlay may have been cancelled while the code was checked; then neither the state nor
    // the parent is touched any more.
    if (!isOpen.current) return;
    if (isRight) return onClose();
    // The wrong code is emptied so that the next try starts from its first digit; the error is set
    // afterwards and stays until something is typed.
    setCode('');
    setError('pin.error.incorrect');
  };
  // The field hides its digits, so its accessibility value tells how many are in, not which.
  return (
    <View style={styles.cover}>
      <TVFocusGuideView autoFocus style={styles.card} testID="unlock-channel">
        <MaterialIcon color={accent} name="lock" size={32} />
        <Text style={styles.title}>{t('enterPinToUnlock')}</Text>
        <SettingsTextInput
          ref={field}
          accessibilityLabel={t('pin.code')}
          accessibilityValue={{ text: `${code.length}/${PIN_CODE_LENGTH}` }}
          autoComplete="off"
          backgroundColor={colors.sunken}
          borderColor={colors.border}
          focusedBorderColor={accent}
          keyboardType="number-pad"
          onChangeText={type}
          onSubmitEditing={() => void unlock()}
          placeholder={t('pin.code')}
          secureTextEntry
          style={styles.field}
          surface="app"
          textColor={colors.text}
          value={code}
        />
        {error && (
          <Text accessibilityLiveRegion="polite" accessibilityRole="alert" style={styles.error}>
            {t(error)}
          </Text>
        )}
        <View style={styles.buttons}>
          <FocusableButton label={t('cancel')} onPress={onClose} style={styles.button} variant="ghost" />
          <FocusableButton
            ref={button}
            label={t('unlock')}
            onPress={() => void unlock()}
            style={styles.button}
          />
        </View>
      </TVFocusGuideView>
    </View>
  );
}

/**
 * The cover dims the whole screen and centres the card, which takes the full width up to 400.
 */
const styles = StyleSheet.create({
  cover: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.lg,
    backgroundColor: colors.overlayScrim,
  },
  card: {
    width: '100%',
    maxWidth: 400,
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.xl,
    borderRadius: radii.lg,
    borderWidth: 1,
    borderColor: settingsPalette.border,
    backgroundColor: settingsPalette.surface,
  },
  title: { ...typography.subtitle, color: settingsPalette.text, textAlign: 'center' },
  field: { width: '100%', marginBottom: 0, textAlign: 'center', letterSpacing: 8 },
  error: { ...typography.caption, color: settingsPalette.error, textAlign: 'center' },
  buttons: { flexDirection: 'row', gap: spacing.md, width: '100%' },
  button: { flex: 1 },
});
