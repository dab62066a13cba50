/*
 * Draws the form for one provider's name, address, login and primary guide. The draft, its
 * changes, the fault and the saving all belong to the edit object from the caller; this component
 * turns them into fields, buttons and a warning. Typing calls change with the altered part, and
 * the new draft comes back through the props. The global guide addresses are read just for the
 * count in the pill.
 */
import { useTranslation } from 'react-i18next';
import type { CaptionedFieldProps } from '../../browse/CaptionedField';
import { ProviderFields } from '../../browse/providerFields/ProviderFields';
import { providerFaultText } from '../../browse/providerFields/providerFault';
import { isTV } from '../../core/device/runtimePlatform';
import { hasSensitiveUrlCredentials } from '../../core/logging/redaction';
import { getConfiguredEpgSourceCount } from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile } from '../../core/providerProfile';
import { useSettings } from '../../core/settings/SettingsProvider';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { FocusableButton } from '../../tv/kit';
import { MaterialIcon, StyleSheet, View } from '../../ui/ui';
import { SettingsCard } from './SettingsCard';
import { SettingsField } from './SettingsField';
import type { ProviderEdit } from './useProviderEdits';

const ICON_SIZE = 18;

/** Two stand in a line, where there is room. */
const HalfField = (props: CaptionedFieldProps) => <SettingsField {...props} style={styles.half} />;

interface ProviderEditorProps {
  profile: ProviderProfile;
  name: string;
  /**
   * Carries both the state of the edit and its actions, so the caller can keep a draft while this
   * form is not mounted.
   */
  edit: ProviderEdit;
}

/** Below the tile of a provider: its name, address and login. */
export function ProviderEditor({ profile, name, edit }: ProviderEditorProps) {
  const { t } = useTranslation();
  const { globalAdditionalEpgUrls } = useSettings();
  // canSave gates both buttons: when there is nothing that can be saved, reset is disabled as
  // well.
  const { draft, canSave, change } = edit;
  // A fault of the edit goes before the standing notice that credentials are missing. With no
  // fault and no missing credentials this is false, which becomes undefined below, and the card
  // gets no warning.
  const warning = edit.fault ?? (profile.credentialsRequired && 'settings.providerEdit.credentialsRequired');
  // Counts the guides of this profile together with the global ones, from the saved profile and
  // not from the draft, so typing does not move the number.
  const sourceCount = getConfiguredEpgSourceCount(profile, globalAdditionalEpgUrls);
  // Field gets a component that is defined once outside the render. One written inline would be a
  // new type at each render, and React would remount the inputs and lose the focus while someone
  // types. The two address fields hide their text while the draft holds credentials.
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
            label={t(edit.isChecking ? 'settings.providerEdit.checking' : 'save')}
            leading={<MaterialIcon color={colors.text} name="save" size={ICON_SIZE} />}
            onPress={edit.save}
            style={styles.button}
          />
        </>
      }
      pill={t('settings.epgSources.count', { count: sourceCount })}
      subtitle={t('settings.providerEdit.subtitle', { name })}
      title={t('settings.providerEdit.title')}
      warning={warning ? providerFaultText(t, warning) : undefined}
    >
      <View style={styles.fields}>
        <ProviderFields
          change={change}
          Field={HalfField}
          input={draft}
          own={{
            name: { accessibilityLabel: t('settings.providerEdit.nameA11y', { name }) },
            url: {
              accessibilityLabel: t('settings.providerEdit.urlA11y', { name }),
              secureTextEntry: hasSensitiveUrlCredentials(draft.url),
            },
            username: { accessibilityLabel: t('settings.providerEdit.usernameA11y', { name }) },
            password: { accessibilityLabel: t('settings.providerEdit.passwordA11y', { name }) },
            macAddress: { accessibilityLabel: t('settings.providerEdit.macA11y', { name }) },
          }}
          type={profile.type}
        />
        <HalfField
          accessibilityLabel={t('settings.providerEdit.primaryEpgA11y', { name })}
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

/**
 * On TV a basis of 45% puts two fields in a line, as a third would make 135%, and flexGrow fills
 * what is left. Below 260 wide a field wraps instead. On a phone the basis of 100% gives each
 * field its own line. HalfField sets this style after the spread, so it replaces a passed one.
 */
const styles = StyleSheet.create({
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.md },
  half: { flexGrow: 1, flexBasis: isTV ? '45%' : '100%', minWidth: isTV ? 260 : 0 },
  button: { minWidth: isTV ? 180 : 128 },
});
