import { useTranslation } from 'react-i18next';
import { getProviderIcon } from '../../../browse/providerIcon';
import { getProfileDisplayName } from '../../../core/profiles/profileDisplayName';
import type { ProviderProfile } from '../../../core/providerProfile';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { radii, shadows, spacing, typography } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { TVTouchableOpacity } from '../../../tv/tiles/TVTouchableOpacity';
import { MaterialIcon, type MaterialIconName, Pressable, ScrollView, StyleSheet, Text } from '../../../ui/ui';

export interface ProviderDropDownProps {
  top: number;
  profiles: readonly ProviderProfile[];
  currentProfileId?: string;
  isAllProvidersScope: boolean;
  /** Without a profile: all providers. */
  onChoose(profile?: ProviderProfile): void;
  /** A tap beside it. */
  onClose(): void;
}

/** The providers to choose from, over the content. */
export function ProviderDropDown(props: ProviderDropDownProps) {
  const { top, profiles, currentProfileId, isAllProvidersScope, onChoose } = props;
  const { t } = useTranslation();
  return (
    <>
      <Pressable accessible={false} aria-hidden onPress={props.onClose} style={styles.beside} />
      <ScrollView style={[styles.panel, { top }]} testID="home-provider-menu">
        <ProviderRow
          accessibilityLabel={t('providers.all')}
          icon="select-all"
          isSelected={isAllProvidersScope}
          label={t('providers.all')}
          onPress={() => onChoose()}
        />
        {profiles.map((profile) => {
          const name = getProfileDisplayName(profile, profiles);
          return (
            <ProviderRow
              key={profile.id}
              accessibilityLabel={t('a11y.provider', { name })}
              icon={getProviderIcon(profile)}
              isSelected={!isAllProvidersScope && profile.id === currentProfileId}
              label={name}
              onPress={() => onChoose(profile)}
            />
          );
        })}
      </ScrollView>
    </>
  );
}

interface ProviderRowProps {
  icon: MaterialIconName;
  label: string;
  accessibilityLabel: string;
  isSelected: boolean;
  onPress(): void;
}

function ProviderRow({ icon, label, accessibilityLabel, isSelected, onPress }: ProviderRowProps) {
  const { accent } = useTheme();
  return (
    <TVTouchableOpacity
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      accessibilityState={{ selected: isSelected }}
      onPress={onPress}
      style={[styles.row, isSelected && styles.selected]}
    >
      <MaterialIcon color={isSelected ? accent : settingsPalette.textMuted} name={icon} size={20} />
      <Text numberOfLines={1} style={[styles.label, isSelected && { color: accent }]}>
        {label}
      </Text>
    </TVTouchableOpacity>
  );
}

const styles = StyleSheet.create({
  // The whole window: what is below must not hear of a tap that only closes the list.
  beside: { position: 'fixed' as 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: 19 },
  panel: {
    ...shadows.modal,
    position: 'absolute',
    right: spacing.md,
    zIndex: 20,
    minWidth: 220,
    maxWidth: 300,
    // However many providers there are, the last one can be reached.
    maxHeight: '70vh' as '70%',
    flexGrow: 0,
    paddingVertical: spacing.xs,
    borderWidth: 1,
    borderColor: settingsPalette.border,
    borderRadius: radii.md,
    backgroundColor: settingsPalette.surfaceSecondary,
  },
  row: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  selected: { backgroundColor: settingsPalette.primaryLight },
  label: { ...typography.body, flex: 1, minWidth: 0, color: settingsPalette.text },
});
