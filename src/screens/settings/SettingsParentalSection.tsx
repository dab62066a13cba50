import { useTranslation } from 'react-i18next';
import { getProfileDisplayName } from '../../core/profiles/profileDisplayName';
import {
  useIPTVCustomizationActions,
  useIPTVCustomizationState,
  useIPTVParental,
  useIPTVProfiles,
} from '../../state';
import { showAlert, useNavigation } from '../../ui/ui';
import { ActionText } from './ActionText';
import { ChoiceRow } from './ChoiceRow';
import { type HiddenContent, listHiddenContent } from './hiddenContent';
import { SectionHeader } from './SectionHeader';
import { SettingRow } from './SettingRow';
import { SwitchRow } from './SwitchRow';

const SECTION_LABELS = { live: 'channels', vod: 'movies', series: 'series' } as const;

export function SettingsParentalSection() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { pin, isAdultUnlocked, lockAdultContent } = useIPTVParental();
  const openPin = () => navigation.navigate('PinSetup');
  return (
    <>
      <SectionHeader title={t('settings.category.parental')} />
      <SettingRow
        id="pin"
        onPress={openPin}
        subtitle={t(pin ? 'settings.pinSet' : 'settings.pinNotSet')}
        title={t('settings.parentalPin')}
        value={<ActionText>{t('settings.manage')}</ActionText>}
      />
      {pin && (
        <SwitchRow
          id="adultContent"
          isOn={isAdultUnlocked}
          // Unlocking takes the PIN.
          onChange={(isShown) => (isShown ? openPin() : lockAdultContent())}
          subtitle={t(isAdultUnlocked ? 'settings.unlocked' : 'settings.locked')}
          title={t('settings.showAdultContent')}
        />
      )}
      <HiddenContentRow />
    </>
  );
}

/** Brings back what was hidden, one section of one provider at a time. */
function HiddenContentRow() {
  const { t } = useTranslation();
  const { profiles } = useIPTVProfiles();
  const { libraryCustomization } = useIPTVCustomizationState();
  const { clearHiddenLibraryTargets } = useIPTVCustomizationActions();
  const hidden = listHiddenContent(profiles, libraryCustomization);
  const total = hidden.reduce((sum, { count }) => sum + count, 0);
  const title = t('settings.hiddenContent');
  if (total === 0) {
    const none = <ActionText tone="textDim">{t('settings.none')}</ActionText>;
    return <SettingRow id="hidden" subtitle={t('settings.hiddenContentEmpty')} title={title} value={none} />;
  }
  const showAgain = ({ profile, section }: HiddenContent) =>
    void clearHiddenLibraryTargets(section, profile.id).catch(() => showAlert(t('error'), t('unknownError')));
  return (
    <ChoiceRow
      id="hidden"
      onSelect={showAgain}
      options={hidden.map((value) => ({
        label: `${getProfileDisplayName(value.profile, profiles)} · ${t(SECTION_LABELS[value.section])}`,
        subtitle: t('settings.hiddenContentCount', { count: value.count }),
        value,
      }))}
      subtitle={t('settings.hiddenContentSubtitle', { count: total })}
      title={title}
      value={t('settings.manage')}
    />
  );
}
