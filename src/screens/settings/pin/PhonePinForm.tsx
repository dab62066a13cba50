/*
 * Lays out PIN entry for touch: a header with a back button above a scrolling card that holds one
 * or two native text fields and the buttons. It keeps no entry of its own. Each keystroke goes
 * through `type` with the whole text of the field, and the field shows what comes back in `entry`.
 * The mode decides the labels and whether there is a second field, while the busy and leaving
 * flags from the same setup lock the inputs and the back button.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { colors } from '../../../core/theme/colors';
import { radii, spacing, surfaces, targets, typography } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { PIN_CODE_LENGTH } from '../../../state/parental/pinRules';
import { useMiniPlayerReach } from '../../../state/playback/useMiniPlayerReach';
import { AppScreen } from '../../../tv/frames/AppScreen';
import type { ThemedTextInputElement } from '../../../tv/frames/ThemedTextInput';
import { SettingsTextInput } from '../../../tv/kit';
import { ArrowLeftIcon } from '../../../ui/icons/outlineIcons';
import { keyboard, ScrollView, StyleSheet, Text, TouchableOpacity, View } from '../../../ui/ui';
import { PinButtons } from './PinButtons';
import { PinIntro } from './PinIntro';
import type { PinFieldName } from './pinEntry';
import { PIN_TEXTS } from './pinMode';
import type { PinSetup } from './usePinSetup';

export function PhonePinForm(setup: PinSetup) {
  const { mode, entry, type, isBusy, back, isLeavingRefused } = setup;
  const { t } = useTranslation();
  const { accent } = useTheme();
  // Both refs exist in every mode, as hooks may not be conditional. `second.current` stays null
  // while the mode has no second field.
  const fields = {
    first: useRef<ThemedTextInputElement>(null),
    second: useRef<ThemedTextInputElement>(null),
  };
  const { first, second } = PIN_TEXTS[mode];
  // A ref object keeps its identity between renders, so the effect below runs on mount and a later
  // change of mode does not pull the focus back.
  const firstField = fields.first;
  // `autoFocus` would come too early: the screen takes the focus away from whatever was below it.
  useEffect(() => firstField.current?.focus?.(), [firstField]);

  // Called as a plain function, not rendered as a component: a component defined in here would be
  // a new type on each render, and its input would remount and lose focus after every digit. The
  // submit key leads from the first field to the second if that is mounted, and otherwise hides
  // the keyboard. The digits are masked, so the accessibility value tells only the count, such as
  // "2/4".
  const field = (name: PinFieldName, label: string) => (
    <View>
      <Text style={styles.label}>{label}</Text>
      <SettingsTextInput
        ref={fields[name]}
        accessibilityLabel={label}
        accessibilityValue={{ text: `${entry[name].length}/${PIN_CODE_LENGTH}` }}
        autoCapitalize="none"
        autoComplete="off"
        autoCorrect={false}
        backgroundColor={colors.sunken}
        borderColor={colors.border}
        editable={!isBusy}
        focusedBorderColor={accent}
        keyboardType="number-pad"
        onChangeText={(text) => type(name, text)}
        onSubmitEditing={() =>
          name === 'first' && fields.second.current ? fields.second.current.focus?.() : keyboard.hide()
        }
        secureTextEntry
        spellCheck={false}
        style={styles.field}
        surface="app"
        textColor={colors.text}
        value={entry[name]}
      />
    </View>
  );
  // Added to the bottom padding of the scrolling page, so that the last button can be scrolled
  // clear of the small player. With 0 the usual `spacing.lg` remains.
  const coveredBelow = useMiniPlayerReach();
  // Taps are "handled" by the scroll view's children while the keyboard is up, so a button reacts
  // to the first tap instead of losing it to closing the keyboard.
  return (
    <AppScreen>
      <View style={styles.header}>
        <TouchableOpacity
          accessibilityLabel={t('back')}
          accessibilityRole="button"
          disabled={isLeavingRefused}
          onPress={back}
          style={[styles.back, isLeavingRefused && styles.refused]}
        >
          <ArrowLeftIcon color={colors.text} size={22} />
        </TouchableOpacity>
        <Text accessibilityRole="header" numberOfLines={1} style={styles.heading}>
          {t('parentalControl')}
        </Text>
      </View>
      <ScrollView
        contentContainerStyle={[styles.page, { paddingBottom: spacing.lg + coveredBelow }]}
        keyboardShouldPersistTaps="handled"
      >
        <View style={styles.card}>
          <PinIntro isLeavingRefused={isLeavingRefused} mode={mode} />
          {field('first', t(first))}
          {second && field('second', t(second))}
          <PinButtons {...setup} />
        </View>
      </ScrollView>
    </AppScreen>
  );
}

/**
 * Shared typography is spread first, so that the colour and margin after it win. The letter
 * spacing of `field` sets the masked digits apart.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs, paddingHorizontal: spacing.sm },
  back: {
    width: targets.mobile.minSize,
    height: targets.mobile.minSize,
    alignItems: 'center',
    justifyContent: 'center',
  },
  refused: { opacity: 0.35 },
  heading: { ...typography.subtitle, flex: 1, color: colors.text },
  // At the top, as the keyboard takes the lower half. If it moved when the keyboard goes, a tap on "Save" would miss it.
  page: { alignItems: 'center', padding: spacing.lg },
  card: {
    width: '100%',
    maxWidth: 440,
    padding: spacing.xl,
    gap: spacing.lg,
    borderRadius: radii.lg,
    ...surfaces.card,
  },
  label: { ...typography.caption, marginBottom: spacing.xs, color: colors.textDim },
  field: { marginBottom: 0, letterSpacing: 8 },
});
