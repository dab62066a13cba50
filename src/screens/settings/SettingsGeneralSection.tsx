import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { logger } from '../../core/logging/logger';
import { getPlaylistUpdateIntervalMs } from '../../core/profiles/playlistRefresh';
import { useSettings } from '../../core/settings/SettingsProvider';
import type { LanguageSetting } from '../../core/settings/settingsCatalogue';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY } from '../../core/storage/storageKeys';
import { WeatherSettings } from '../../weather/WeatherSettings';
import { ActionText } from './ActionText';
import { ChoiceRow } from './ChoiceRow';
import { SectionHeader } from './SectionHeader';
import { SettingRow } from './SettingRow';
import { SettingsLegalPrivacySection } from './SettingsLegalPrivacySection';
import { SettingsUpdateSection } from './SettingsUpdateSection';
import { useUrlOpener } from './useUrlOpener';

const INTERVALS = [12, 24, 48];
const HOUR_MS = 3_600_000;

/** Each in its own language, so that everybody finds theirs. */
const LANGUAGES: Record<Exclude<LanguageSetting, 'system'>, string> = {
  de: 'Deutsch',
  en: 'English',
  fr: 'Français',
  el: 'Ελληνικά',
};

interface SettingsGeneralSectionProps {
  updateInterval: ReturnType<typeof useUpdateInterval>;
  onManualUpdate(): void;
  /** A dialog over the rows has closed. */
  onDialogClose(): void;
  onVersionPress(): void;
}

export function SettingsGeneralSection({
  updateInterval: [hours, setHours],
  onManualUpdate,
  onDialogClose,
  onVersionPress,
}: SettingsGeneralSectionProps) {
  const { t } = useTranslation();
  const { language, setLanguage } = useSettings();
  const openUrl = useUrlOpener();
  const nameOf = (each: LanguageSetting) =>
    each === 'system' ? t('settings.languageSystem') : LANGUAGES[each];
  return (
    <>
      <SectionHeader title={t('settings.category.general')} />
      <ChoiceRow
        id="updateInterval"
        onSelect={setHours}
        options={INTERVALS.map((value) => ({ label: t('settings.hoursValue', { value }), value }))}
        selectedValue={hours}
        subtitle={t('settings.updateIntervalSubtitle', { hours })}
        title={t('settings.updateInterval')}
        value={t('settings.hoursValue', { value: hours })}
      />
      <SettingRow
        id="updatePlaylist"
        onPress={onManualUpdate}
        subtitle={t('settings.updatePlaylistSubtitle')}
        title={t('settings.updatePlaylist')}
        value={<ActionText>{t('settings.updateNow')}</ActionText>}
      />
      <ChoiceRow
        id="language"
        onSelect={setLanguage}
        options={(['system', 'de', 'en', 'fr', 'el'] as const).map((value) => ({
          label: nameOf(value),
          value,
        }))}
        selectedValue={language}
        subtitle={t('settings.languageCurrent', { value: nameOf(language) })}
        title={t('settings.language')}
        value={t('settings.change')}
      />
      <SettingsUpdateSection />
      {isTV && (
        <WeatherSettings
          onEditorClose={onDialogClose}
          onOpenUrl={openUrl}
          renderSettingRow={(title, subtitle, value, onPress) => (
            <SettingRow
              key={title}
              id={title}
              onPress={onPress}
              subtitle={subtitle}
              title={title}
              value={value}
            />
          )}
        />
      )}
      <SettingsLegalPrivacySection onOpenUrl={openUrl} onVersionPress={onVersionPress} />
    </>
  );
}

/**
 * Hours between two refreshes of the library; whoever plans them follows the stored value. For the screen: the section
 * goes while a list of choices is open, and would begin again with another number.
 */
export function useUpdateInterval(): [hours: number, setHours: (hours: number) => void] {
  const [hours, setHours] = useState(() => getPlaylistUpdateIntervalMs(null) / HOUR_MS);
  useEffect(() => {
    AsyncStorage.getItem(PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY).then(
      (stored) => setHours(getPlaylistUpdateIntervalMs(stored) / HOUR_MS),
      (error) => logger.warn('Failed to read the update interval', error),
    );
  }, []);
  const change = (chosen: number) => {
    setHours(chosen);
    AsyncStorage.setItem(PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY, String(chosen)).catch((error) =>
      logger.error('Failed to save the update interval', error),
    );
  };
  return [hours, change];
}
