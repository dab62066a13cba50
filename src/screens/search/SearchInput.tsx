import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import type { ThemedTextInputElement } from '../../tv/frames/ThemedTextInput';
import { ThemedTextInput } from '../../tv/kit';
import { MaterialIcon, Pressable, StyleSheet, View } from '../../ui/ui';

export interface SearchInputProps {
  ref: Ref<ThemedTextInputElement>;
  text: string;
  onChangeText(text: string): void;
  onClear(): void;
  /** People have finished typing. */
  onSubmit(): void;
}

export function SearchInput({ ref, text, onChangeText, onClear, onSubmit }: SearchInputProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  return (
    <View style={styles.field}>
      <ThemedTextInput
        ref={ref}
        accessibilityLabel={t('search.searchQueryA11y')}
        autoCapitalize="none"
        autoCorrect={false}
        backgroundColor={colors.surface}
        borderColor={colors.border}
        focusedBorderColor={accent}
        textColor={colors.text}
        onChangeText={onChangeText}
        onSubmitEditing={onSubmit}
        placeholder={t('search.placeholderWithEpg')}
        placeholderTextColor={colors.textMuted}
        returnKeyType="search"
        style={[styles.text, text === '' && styles.empty]}
        value={text}
      />
      <MaterialIcon color={colors.textDim} name="search" size={20} style={styles.icon} />
      {text !== '' && (
        <Pressable
          accessibilityLabel={t('search.clearQueryA11y')}
          accessibilityRole="button"
          // The remote has the keyboard for it.
          focusable={!isTV}
          onPress={onClear}
          style={styles.clear}
        >
          <MaterialIcon color={colors.textDim} name="close" size={24} />
        </Pressable>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  field: { flex: isTV ? 1 : undefined, justifyContent: 'center' },
  // At both ends there is something else.
  text: {
    marginBottom: 0,
    paddingHorizontal: spacing.huge,
    textAlign: 'left',
    ...(!isTV && { fontSize: typography.body.fontSize }),
  },
  // On a phone the words that say what can be found need all the room.
  empty: isTV ? {} : { paddingRight: spacing.md },
  // Over the field, which its outline raises.
  icon: { position: 'absolute', left: spacing.lg, zIndex: 12, pointerEvents: 'none' },
  clear: { position: 'absolute', right: spacing.sm, zIndex: 12, padding: spacing.sm },
});
