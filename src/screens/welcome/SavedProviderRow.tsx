import { useTranslation } from 'react-i18next';
import { getProviderIcon } from '../../browse/providerIcon';
import type { ProviderProfile } from '../../core/providerProfile';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { FocusableCard } from '../../tv/kit';
import { TVPressable } from '../../tv/tiles/TVPressable';
import { ChevronRightIcon, Trash2Icon } from '../../ui/icons/outlineIcons';
import { MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';

export const SAVED_PROVIDER_HEIGHT = 84;

interface SavedProviderRowProps {
  profile: ProviderProfile;
  onSelect(): void;
  onDelete(): void;
}

const KIND_LABELS: Partial<Record<ProviderProfile['type'], string>> = {
  xtream: 'Xtream Codes',
  linkvane: 'Linkvane',
};

export function SavedProviderRow({ profile, onSelect, onDelete }: SavedProviderRowProps) {
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const { name, type, providerInfo, credentialsRequired } = profile;
  const kind = type === 'stalker' ? t('profileType.stalker') : (KIND_LABELS[type] ?? 'M3U Playlist');
  const count = providerInfo?.channelsCount;
  return (
    <View style={styles.row}>
      <FocusableCard
        accessibilityLabel={t('settings.loadProfileA11y', { name })}
        accessibilityRole="button"
        onSelect={onSelect}
        style={styles.card}
      >
        <View style={[styles.plate, { backgroundColor: accentSoft }]}>
          <MaterialIcon color={accent} name={getProviderIcon(profile)} size={24} />
        </View>
        <View style={styles.texts}>
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          <Text numberOfLines={1} style={styles.kind}>
            {count ? `${kind} · ${t('welcome.channelsSuffix', { count })}` : kind}
          </Text>
          {credentialsRequired && (
            <Text numberOfLines={1} style={styles.warning}>
              {t('providerCredentialsRequiredShort')}
            </Text>
          )}
        </View>
        <ChevronRightIcon color={colors.textMuted} size={20} />
      </FocusableCard>
      <TVPressable
        accessibilityLabel={t('settings.deleteProfileA11y', { name })}
        accessibilityRole="button"
        onPress={onDelete}
        style={styles.delete}
      >
        <Trash2Icon color={colors.danger} size={20} />
      </TVPressable>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { height: SAVED_PROVIDER_HEIGHT, flexDirection: 'row', gap: spacing.sm },
  card: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.sm,
    backgroundColor: colors.surface,
  },
  plate: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
  },
  texts: { flex: 1, minWidth: 0 },
  name: { ...typography.subtitle, color: colors.text },
  kind: { ...typography.caption, color: colors.textDim },
  warning: { ...typography.caption, color: colors.warning },
  delete: {
    width: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.lg,
    backgroundColor: colors.surface,
  },
});
