import { useTranslation } from 'react-i18next';
import { ChoiceTabs } from '../../browse/ChoiceTabs';
import { FieldCaption } from '../../browse/FieldCaption';
import { isTV } from '../../core/device/runtimePlatform';
import type { TranslationKey } from '../../core/i18n/resources';
import { hasSensitiveUrlCredentials } from '../../core/logging/redaction';
import { getConfiguredEpgSourceCount } from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile, ProviderType } from '../../core/providerProfile';
import { useSettings } from '../../core/settings/SettingsProvider';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { FocusableButton } from '../../tv/kit';
import { MaterialIcon, StyleSheet, View } from '../../ui/ui';
import { SettingsCard } from './SettingsCard';
import { SettingsField } from './SettingsField';
import type { ProviderEdit } from './useProviderEdits';

const URL_LABELS: Record<ProviderType, TranslationKey> = {
  m3u: 'welcome.m3uUrl',
  xtream: 'welcome.serverUrl',
  linkvane: 'welcome.linkvaneUrl',
  stalker: 'stalker.portalUrl',
};

const PRIORITIES = [
  { id: 'live', labelKey: 'welcome.syncPriority.live' },
  { id: 'vod', labelKey: 'welcome.syncPriority.movies' },
  { id: 'series', labelKey: 'welcome.syncPriority.series' },
  { id: 'normal', labelKey: 'welcome.syncPriority.normal' },
] as const;

const ICON_SIZE = 18;

interface ProviderEditorProps {
  profile: ProviderProfile;
  name: string;
  edit: ProviderEdit;
}

/** Below the tile of a provider: its name, address and login. */
export function ProviderEditor({ profile, name, edit }: ProviderEditorProps) {
  const { t } = useTranslation();
  const { globalAdditionalEpgUrls } = useSettings();
  const { draft, canSave, change } = edit;
  const { type, credentialsRequired } = profile;
  const sourceCount = getConfiguredEpgSourceCount(profile, globalAdditionalEpgUrls);
  return (
    <SettingsCard
      actions={
        <>
          <FocusableButton
            disabled={!canSave}
            label={t('settings.providerEdit.reset')}
            leading={<MaterialIcon color={colors.text} name="undo" size={ICON_SIZE} />}
            onPress={edit.reset}
            style={styles.button}
            variant="ghost"
          />
          <FocusableButton
            disabled={!canSave}
            label={t('save')}
            leading={<MaterialIcon color={colors.text} name="save" size={ICON_SIZE} />}
            onPress={edit.save}
            style={styles.button}
          />
        </>
      }
      pill={t('settings.epgSources.count', { count: sourceCount })}
      subtitle={t('settings.providerEdit.subtitle', { name })}
      title={t('settings.providerEdit.title')}
      warning={credentialsRequired ? t('settings.providerEdit.credentialsRequired') : undefined}
    >
      <View style={styles.fields}>
        <SettingsField
          accessibilityLabel={t('settings.providerEdit.nameA11y', { name })}
          isHalf
          caption={t('welcome.providerName')}
          onChangeText={(text) => change({ name: text })}
          value={draft.name}
        />
        <SettingsField
          accessibilityLabel={t('settings.providerEdit.urlA11y', { name })}
          isHalf
          caption={t(URL_LABELS[type])}
          keyboardType="url"
          onChangeText={(url) => change({ url })}
          secureTextEntry={hasSensitiveUrlCredentials(draft.url)}
          value={draft.url}
        />
        {type === 'xtream' && (
          <>
            <SettingsField
              accessibilityLabel={t('settings.providerEdit.usernameA11y', { name })}
              isHalf
              caption={t('username')}
              onChangeText={(username) => change({ username })}
              value={draft.username}
            />
            <SettingsField
              accessibilityLabel={t('settings.providerEdit.passwordA11y', { name })}
              isHalf
              caption={t('password')}
              onChangeText={(password) => change({ password })}
              secureTextEntry
              value={draft.password}
            />
            <View style={styles.priority}>
              <FieldCaption>{t('welcome.syncPriority')}</FieldCaption>
              <ChoiceTabs
                choices={PRIORITIES.map(({ id, labelKey }) => ({ id, label: t(labelKey) }))}
                chosen={draft.syncPriority}
                columns={isTV ? 4 : 2}
                label={t('welcome.syncPriority')}
                onChoose={(syncPriority) => change({ syncPriority })}
                shrinks
              />
            </View>
          </>
        )}
        {type === 'stalker' && (
          <SettingsField
            accessibilityLabel={t('settings.providerEdit.macA11y', { name })}
            isHalf
            caption={t('stalker.macAddress')}
            onChangeText={(macAddress) => change({ macAddress })}
            placeholder="00:11:22:33:44:55"
            value={draft.macAddress}
          />
        )}
        <SettingsField
          accessibilityLabel={t('settings.providerEdit.primaryEpgA11y', { name })}
          isHalf
          caption={t('settings.providerEdit.primaryEpgUrl')}
          keyboardType="url"
          onChangeText={(epgUrl) => change({ epgUrl })}
          placeholder={t('settings.providerEdit.primaryEpgPlaceholder')}
          secureTextEntry={hasSensitiveUrlCredentials(draft.epgUrl)}
          value={draft.epgUrl}
        />
      </View>
    </SettingsCard>
  );
}

const styles = StyleSheet.create({
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.md },
  priority: { width: '100%' },
  button: { minWidth: isTV ? 180 : 128 },
});
