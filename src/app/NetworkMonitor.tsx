/*
 * Listens to the device's network reports for as long as it is mounted, and draws a warning bar
 * only while the latest one says that there is no connection.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { colors, readableForeground } from '../core/theme/colors';
import { spacing, typography } from '../core/theme/designTokens';
import { networkState } from '../native/networkState';
import { MaterialIcon, StyleSheet, Text, View } from '../ui/ui';

/** A bar above all screens while the device has no network. */
export function NetworkMonitor() {
  const { t } = useTranslation();
  // Starts as connected, so that no warning flashes up before the first report.
  const [isConnected, setConnected] = useState<boolean | null>(true);
  // The effect returns what subscribe gave, so unmounting ends the subscription.
  useEffect(() => networkState.subscribe((report) => setConnected(report.isConnected)), []);
  // Only a definite false shows the bar: null, for a state not known, hides it just as true does.
  if (isConnected !== false) return null;
  return (
    <View accessibilityRole="alert" style={styles.bar}>
      <MaterialIcon color={readableForeground.light} name="wifi-off" size={20} />
      <Text style={styles.text}>{t('noInternetConnection')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    padding: spacing.sm,
    backgroundColor: colors.danger,
  },
  text: { ...typography.body, color: readableForeground.light, fontWeight: '700' },
});
