import type { ReactNode } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { providerSyncLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { ActivityIndicator, MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';
import type { ProviderSyncScreenModel } from './useProviderSyncScreenModel';

const ICON_SIZE = 28;

/** How account and backup are, and what keeps sync from going on. */
export function SyncStatusCards({ model }: { model: ProviderSyncScreenModel }) {
  const { connectionState, automaticStatus, issue, shown, translate } = model;
  const { accent } = useTheme();
  const account = translate(`providerSync.connection.${connectionState}`);
  const automatic = translate(`providerSync.status.${automaticStatus}`);
  // Little else is left on the screen while something runs.
  const cloud =
    shown.busy || model.isAuthorizing ? (
      <ActivityIndicator color={accent} size={ICON_SIZE} />
    ) : (
      <MaterialIcon color={accent} name="cloud" size={ICON_SIZE} />
    );
  return (
    <View style={styles.row}>
      <StatusCard icon={cloud} title={translate('providerSync.status.title')}>
        {translate('providerSync.accountStatus', { status: account })}
        {'\n'}
        {translate('providerSync.automaticStatus', { status: automatic })}
      </StatusCard>
      {issue && (
        <StatusCard
          isWarning
          icon={<MaterialIcon color={colors.warning} name="warning-amber" size={ICON_SIZE} />}
          title={translate('providerSync.status.attentionTitle')}
        >
          {issue}
        </StatusCard>
      )}
    </View>
  );
}

interface StatusCardProps {
  title: string;
  icon: ReactNode;
  isWarning?: boolean;
  children: ReactNode;
}

function StatusCard({ title, icon, isWarning, children }: StatusCardProps) {
  const { typography: sizes } = useTvPlatformMetrics();
  return (
    <View style={[styles.card, isWarning && styles.warning]}>
      {icon}
      <View style={styles.texts}>
        <Text style={[styles.title, isTV && textSize(sizes.bodyLarge), isWarning && styles.warningText]}>
          {title}
        </Text>
        <Text style={[styles.text, isTV && textSize(sizes.body), isWarning && styles.warningText]}>
          {children}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.md },
  card: {
    flexGrow: 1,
    flexShrink: 1,
    // Two of them stand side by side where there is room.
    flexBasis: isTV ? 360 : 280,
    minHeight: providerSyncLayout.tvActionRowHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.lg,
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: colors.surface,
  },
  warning: { borderColor: colors.warning, backgroundColor: colors.warningSoft },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { ...typography.subtitle, fontWeight: '700', color: colors.text },
  text: { ...typography.body, color: colors.textDim },
  warningText: { color: colors.warning },
});
