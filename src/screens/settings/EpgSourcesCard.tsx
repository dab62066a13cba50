/*
 * Lists the guide addresses shared by all providers and lets a person add or remove them. The list
 * lives in the settings and the typed text with the caller, so the card holds no state itself.
 * Adding normalizes the text, turns away invalid and duplicate addresses with an alert, and then
 * stores a new array. The field and the remove buttons register with the settings frame so that
 * the focus can find them.
 */
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { hasSensitiveUrlCredentials, sanitizeUrl } from '../../core/logging/redaction';
import { getProviderPrimaryEpgUrl, normalizeEpgSourceUrl } from '../../core/providerAddresses/epgSourceUrls';
import { useSettings } from '../../core/settings/SettingsProvider';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { useIPTVProfiles } from '../../state';
import { FocusableButton } from '../../tv/kit';
import { StyleSheet, showAlert, Text, View } from '../../ui/ui';
import { SettingsCard } from './SettingsCard';
import { SettingsField } from './SettingsField';
import { controlId, rowKey } from './SettingsFocus';
import { useSettingsFrame } from './SettingsFrame';

interface EpgSourcesCardProps {
  /** The address that is being typed. */
  draft: string;
  /**
   * Called for each edit of the field, and with an empty text once an address is accepted.
   */
  onChangeDraft(draft: string): void;
}

/**
 * The prefix keeps these keys apart from those of other rows; a remove button is keyed by its own
 * address.
 */
const keyOf = (control: string) => rowKey(controlId('epgSources', control));
/**
 * Compares without regard to case, so an address ending in Guide.xml equals one ending in
 * guide.xml. An undefined address, as from a profile without a guide, equals nothing.
 */
const isSame = (a: string) => (b: string | undefined) => a.toLowerCase() === b?.toLowerCase();

/** Guides that are read for all providers. */
export function EpgSourcesCard({ draft, onChangeDraft }: EpgSourcesCardProps) {
  const { t } = useTranslation();
  const { getRefCallback } = useSettingsFrame();
  const { profiles } = useIPTVProfiles();
  const { globalAdditionalEpgUrls: urls, setGlobalAdditionalEpgUrls: setUrls } = useSettings();

  // The draft is normalized before the comparison, so the stored and compared form is the same. A
  // provider's own primary guide counts as a duplicate too, not just the entries of this list.
  const add = () => {
    const url = normalizeEpgSourceUrl(draft);
    if (!url) {
      showAlert(t('settings.epgSources.invalidTitle'), t('settings.epgSources.invalidMessage'));
    } else if ([...urls, ...profiles.map(getProviderPrimaryEpgUrl)].some(isSame(url))) {
      showAlert(t('settings.epgSources.duplicateTitle'), t('settings.epgSources.duplicateMessage'));
    } else {
      // Cleared on this path alone: after either alert the typed text stays and can be corrected.
      onChangeDraft('');
      void setUrls([...urls, url]);
    }
  };
  // Uses the same comparison as adding, so entries that differ just in case go together.
  const remove = (url: string) => void setUrls(urls.filter((other) => !isSame(url)(other)));

  // The text on screen is the sanitized address, while the key and the remove call need the stored
  // one.
  return (
    <SettingsCard
      actions={
        <FocusableButton
          disabled={draft.trim() === ''}
          label={t('settings.epgSources.add')}
          onPress={add}
          style={styles.add}
        />
      }
      pill={t('settings.epgSources.count', { count: urls.length })}
      subtitle={t('settings.epgSources.subtitle')}
      title={t('settings.epgSources.title')}
    >
      {urls.length === 0 && <Text style={styles.none}>{t('settings.epgSources.none')}</Text>}
      {urls.map((url) => (
        <View key={url} style={styles.line}>
          <Text ellipsizeMode="middle" numberOfLines={1} style={styles.url}>
            {sanitizeUrl(url)}
          </Text>
          <FocusableButton
            ref={getRefCallback(keyOf(url))}
            label={t('settings.epgSources.remove')}
            onPress={() => remove(url)}
            style={styles.remove}
            variant="ghost"
          />
        </View>
      ))}
      <SettingsField
        accessibilityLabel={t('settings.epgSources.inputA11y')}
        keyboardType="url"
        onChangeText={onChangeDraft}
        placeholder={t('settings.epgSources.placeholder')}
        secureTextEntry={hasSensitiveUrlCredentials(draft)}
        tvFocusTargetRef={getRefCallback(keyOf(''))}
        value={draft}
      />
    </SettingsCard>
  );
}

/**
 * The address may shrink to nothing wide (minWidth 0), so a long one is cut in the middle and does
 * not push the remove button out of the line.
 */
const styles = StyleSheet.create({
  none: { ...typography.caption, color: colors.textDim },
  line: { minHeight: isTV ? 58 : 48, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  url: { ...typography.body, flex: 1, minWidth: 0, color: colors.text },
  add: { minWidth: isTV ? 220 : 160 },
  remove: { minWidth: isTV ? 150 : 112 },
});
