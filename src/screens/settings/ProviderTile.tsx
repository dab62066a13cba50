import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { getProfileDisplayName } from '../../core/profiles/profileDisplayName';
import type { ProviderProfile } from '../../core/providerProfile';
import { colors } from '../../core/theme/colors';
import { radii, spacing, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';
import { getProfileDisplaySubtitle, listProviderFacts } from './providerFacts';
import { controlId, rowKey } from './SettingsFocus';
import { useSettingsFrame } from './SettingsFrame';

interface ProviderTileProps {
  profile: ProviderProfile;
  profiles: readonly ProviderProfile[];
  isCurrent: boolean;
  onLoad(): void;
  onDelete(): void;
}

export function ProviderTile({ profile, profiles, isCurrent, onLoad, onDelete }: ProviderTileProps) {
  const { t, i18n } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const { typography: sizes } = useTvPlatformMetrics();
  const name = getProfileDisplayName(profile, profiles);
  const facts = listProviderFacts(profile, i18n.language);
  const color = isCurrent ? accent : colors.textDim;
  return (
    <View style={[styles.tile, isCurrent && { borderColor: accent }]}>
      <View style={styles.provider}>
        <View style={[styles.plate, isCurrent && { backgroundColor: accentSoft, borderColor: accent }]}>
          <MaterialIcon color={color} name="tv" size={22} />
        </View>
        <View style={styles.texts}>
          <View style={styles.line}>
            <Text
              numberOfLines={1}
              style={[
                isTV ? textSize(sizes.bodyLarge) : typography.subtitle,
                styles.name,
                isCurrent && { color: accent, fontWeight: '900' },
              ]}
            >
              {name}
            </Text>
            {profile.credentialsRequired ? (
              <Text numberOfLines={1} style={[styles.pill, styles.warning]}>
                {t('providerCredentialsRequiredShort')}
              </Text>
            ) : (
              <Text style={[styles.pill, { color }]}>{profile.type.toUpperCase()}</Text>
            )}
          </View>
          <Text
            numberOfLines={1}
            style={[isTV ? textSize(sizes.description) : typography.caption, styles.dim]}
          >
            {getProfileDisplaySubtitle(profile)}
          </Text>
          {facts.length > 0 && (
            <View style={styles.facts}>
              {facts.map(({ labelKey, value }) => (
                <Text key={labelKey} style={styles.pill}>{`${t(labelKey)}: ${value ?? '-'}`}</Text>
              ))}
            </View>
          )}
        </View>
      </View>
      <View style={styles.buttons}>
        {!isCurrent && !profile.credentialsRequired && (
          <TileButton
            accessibilityLabel={t('settings.loadProfileA11y', { name })}
            id={controlId(profile.id, 'load')}
            label={t('load')}
            onPress={onLoad}
          />
        )}
        <TileButton
          accessibilityLabel={t('settings.deleteProfileA11y', { name })}
          id={controlId(profile.id, 'delete')}
          isDangerous
          label={t('delete')}
          onPress={onDelete}
        />
      </View>
    </View>
  );
}

interface TileButtonProps {
  id: string;
  label: string;
  accessibilityLabel: string;
  isDangerous?: boolean;
  onPress(): void;
}

function TileButton({ id, label, isDangerous = false, ...props }: TileButtonProps) {
  const { getRefCallback } = useSettingsFrame();
  return (
    <TvFocusableSurface
      {...props}
      ref={getRefCallback(rowKey(id))}
      lowCost
      style={[styles.button, isDangerous && styles.dangerous]}
      variant="button"
    >
      <Text numberOfLines={1} style={[styles.label, isDangerous && { color: colors.danger }]}>
        {label}
      </Text>
    </TvFocusableSurface>
  );
}

const styles = StyleSheet.create({
  tile: {
    flexDirection: isTV ? 'row' : 'column',
    alignItems: isTV ? 'center' : 'stretch',
    gap: spacing.md,
    padding: spacing.md,
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: colors.surface,
  },
  provider: { flex: isTV ? 1 : undefined, minWidth: 0, flexDirection: 'row', gap: spacing.md },
  plate: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.elevated,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  name: { flexShrink: 1, minWidth: 0, color: colors.text, fontWeight: '700' },
  dim: { color: colors.textDim },
  facts: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs, marginTop: spacing.xs },
  pill: {
    ...typography.caption,
    fontSize: 11,
    paddingHorizontal: spacing.sm,
    paddingVertical: 1,
    borderRadius: radii.pill,
    color: colors.textDim,
    backgroundColor: colors.elevated,
  },
  warning: { color: colors.warning, backgroundColor: colors.warningSoft },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: spacing.md },
  button: { minHeight: isTV ? 48 : targets.mobile.minSize, minWidth: 88 },
  dangerous: { backgroundColor: colors.dangerSoft },
  label: { ...typography.body, color: colors.text, fontWeight: '700' },
});
