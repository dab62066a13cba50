/*
 * Greets people who have no saved provider yet: an introduction, the button that starts adding
 * one, an optional card and the list of platforms, in one scrolling column. It keeps no state; the
 * error comes from the parent and the button reports back through `onAdd`.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { ScrollView, StyleSheet, Text, View } from '../../ui/ui';
import { AddProviderButton, PlatformPills } from './AddProviderButton';
import { ErrorBanner } from './ErrorBanner';
import { WelcomeIntro } from './WelcomeIntro';

interface FirstStartProps {
  error: string | null;
  onAdd(): void;
  /**
   * Left out, it takes up no place and no gap in the column.
   */
  syncCard?: ReactNode;
}

export function FirstStart({ error, onAdd, syncCard }: FirstStartProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  return (
    <ScrollView contentContainerStyle={styles.page} style={styles.scroller}>
      <View style={styles.column}>
        <WelcomeIntro />
        <View style={styles.start}>
          <Text style={[styles.eyebrow, { color: accent }]}>{t('welcome.selectProfile')}</Text>
          <Text style={styles.empty}>{t('noSavedProfiles')}</Text>
          <ErrorBanner error={error} />
          <AddProviderButton onPress={onAdd} />
        </View>
        {syncCard}
        <PlatformPills />
      </View>
    </ScrollView>
  );
}

/**
 * `flexGrow: 1` makes the content at least as tall as the scroller, so it is centred when short
 * and can still scroll when long.
 */
const styles = StyleSheet.create({
  scroller: { scrollPadding: spacing.xl },
  page: { flexGrow: 1, justifyContent: 'center', alignItems: 'center', padding: spacing.xl },
  column: { width: '100%', maxWidth: 860, alignItems: 'center', gap: spacing.xl },
  start: { width: '100%', maxWidth: 440, alignItems: 'center', gap: spacing.sm },
  eyebrow: typography.eyebrow,
  empty: { ...typography.body, color: colors.textDim },
});
