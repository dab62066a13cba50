/*
 * Draws the text box of the search and, where there are providers to choose from, a switch that
 * widens the search to all of them. It keeps no state: text and switch position come in as props,
 * and typing, clearing, submitting and toggling are merely reported to the owner. On a television
 * the two stand in a row without a clear button; elsewhere they are stacked, and the button shows
 * while there is text.
 */
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import type { ThemedTextInputElement } from '../../tv/frames/ThemedTextInput';
import { ThemedTextInput, TvFocusableSurface } from '../../tv/kit';
import { FOCUS_OUTLINE_REACH, MaterialIcon, Pressable, StyleSheet, Text, View } from '../../ui/ui';

interface SearchFieldProps {
  /**
   * Handed to the text input, not to the panel around it, so the owner can act on the input
   * directly.
   */
  ref: Ref<ThemedTextInputElement>;
  /**
   * The input is controlled: what onChangeText reports has to come back through this prop, or the
   * typed text does not stay.
   */
  text: string;
  /**
   * When false, the switch is left out altogether and searchesAll changes nothing on the screen.
   */
  hasProviders: boolean;
  /**
   * Sets the checked state, the selected look and the colours of the switch together, so that they
   * cannot disagree.
   */
  searchesAll: boolean;
  onChangeText(text: string): void;
  /**
   * Tells of the press only; the owner has to empty the text, which also makes the button vanish.
   */
  onClear(): void;
  /** People have finished typing. */
  onSubmit(): void;
  /**
   * Carries no value: the owner holds searchesAll and has to flip it.
   */
  onToggleProviders(): void;
}

export function SearchField(props: SearchFieldProps) {
  const { text, onChangeText, hasProviders, searchesAll } = props;
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  // Shared by the icon and the label of the switch.
  const color = searchesAll ? accent : colors.textDim;
  return (
    <View style={styles.panel}>
      <View style={styles.field}>
        <ThemedTextInput
          ref={props.ref}
          accessibilityLabel={t('search.searchQueryA11y')}
          autoCapitalize="none"
          autoCorrect={false}
          backgroundColor={colors.surface}
          borderColor={colors.border}
          focusedBorderColor={accent}
          textColor={colors.text}
          onChangeText={onChangeText}
          onSubmitEditing={props.onSubmit}
          placeholder={t('search.placeholderWithEpg')}
          placeholderTextColor={colors.textMuted}
          returnKeyType="search"
          style={styles.text}
          value={text}
        />
        {!isTV && text !== '' && (
          <Pressable
            accessibilityLabel={t('search.clearQueryA11y')}
            accessibilityRole="button"
            onPress={props.onClear}
            style={styles.clear}
          >
            <MaterialIcon color={colors.textDim} name="close" size={24} />
          </Pressable>
        )}
      </View>
      {hasProviders && (
        <TvFocusableSurface
          accessibilityLabel={t('search.acrossAllProviders')}
          accessibilityRole="switch"
          accessibilityState={{ checked: searchesAll }}
          lowCost
          onPress={props.onToggleProviders}
          selected={searchesAll}
          style={[styles.providers, searchesAll && { backgroundColor: accentSoft }]}
          variant="button"
        >
          <MaterialIcon color={color} name="public" size={20} />
          <Text numberOfLines={1} style={[styles.label, { color }]}>
            {t('search.acrossAllProviders')}
          </Text>
        </TvFocusableSurface>
      )}
    </View>
  );
}

/**
 * Evaluated once, when the module loads, so the choice between row and column is fixed from then
 * on. The clear button is positioned absolutely over the right end of the field, so its coming and
 * going does not change the width of the input.
 */
const styles = StyleSheet.create({
  panel: {
    flexDirection: isTV ? 'row' : 'column',
    alignItems: isTV ? 'center' : 'stretch',
    gap: spacing.md,
    // In line with the hits.
    paddingHorizontal: FOCUS_OUTLINE_REACH,
  },
  field: { flex: isTV ? 1 : undefined, justifyContent: 'center' },
  text: { marginBottom: 0, paddingHorizontal: spacing.lg, textAlign: 'left' },
  clear: { position: 'absolute', right: spacing.sm, padding: spacing.sm },
  providers: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 44,
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderRadius: radii.md,
  },
  label: { ...typography.body, fontWeight: '700' },
});
