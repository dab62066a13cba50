/*
 * Draws the panel that stands in for a part of the app that failed, with the redacted message, a
 * button to try again and, if the caller gives onBack, a second way out. It holds no state: trying
 * again is left to the caller's onRetry. On mounting it also takes the splash away.
 */
import { useEffect } from 'react';
import { isTV } from '../core/device/runtimePlatform';
import { translationService } from '../core/i18n/translationService';
import { sanitizeUrl } from '../core/logging/redaction';
import { colors } from '../core/theme/colors';
import { spacing, typography } from '../core/theme/designTokens';
import { splash } from '../native/splash';
import { FocusableButton } from '../tv/kit';
import { StyleSheet, Text, View } from '../ui/ui';

export interface ErrorPanelProps {
  /**
   * Unknown, because JavaScript can throw any value, not just an Error.
   */
  error: unknown;
  onRetry(): void;
  onBack?(): void;
  /**
   * Has an effect only together with onBack; without a label the button uses the translated text
   * for going home.
   */
  backLabel?: string;
}

/** It may hold the address of a provider, login included. */
function messageOf(error: unknown): string {
  // A thrown null or undefined becomes an empty object here, as taking a property from either
  // would throw again inside the panel. A thrown string such as "failed" has no message property,
  // so it gives an empty text.
  const { message } = (error ?? {}) as { message?: unknown };
  return typeof message === 'string' ? sanitizeUrl(message) : '';
}

/** Asks the texts directly: what has failed may be what the hooks need. */
export function ErrorPanel({ error, onRetry, onBack, backLabel }: ErrorPanelProps) {
  // Nothing here subscribes to the language, so a change of it alone does not redraw the panel.
  const { t } = translationService;
  const message = messageOf(error);
  // Before the first screen nothing else would take it away.
  useEffect(() => splash.hide(), []);
  return (
    <View style={styles.panel}>
      <Text accessibilityRole="header" style={styles.title}>
        {t('errorBoundary.title')}
      </Text>
      {message !== '' && <Text style={styles.message}>{message}</Text>}
      <View style={[styles.actions, isTV && styles.sideBySide]}>
        <FocusableButton hasTVPreferredFocus label={t('errorBoundary.retry')} onPress={onRetry} />
        {onBack && (
          <FocusableButton label={backLabel ?? t('errorBoundary.goHome')} onPress={onBack} variant="ghost" />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.lg,
    padding: spacing.xxl,
    backgroundColor: colors.bg,
  },
  title: { ...typography.headline, color: colors.text, textAlign: 'center' },
  message: { ...typography.body, maxWidth: 760, color: colors.danger, textAlign: 'center' },
  actions: { gap: spacing.md, marginTop: spacing.sm },
  sideBySide: { flexDirection: 'row' },
});
