/*
 * Builds the weather's settings rows: a switch, the chosen place, two notes and the credits for
 * both data sources. The caller supplies the row's look through renderSettingRow, while this
 * component supplies texts, values and actions. Switching on and changing the place both open the
 * location editor, which writes to the settings itself. Once it closes, the caller is told, so
 * that it can restore the focus.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSettings } from '../core/settings/SettingsProvider';
import { spacing } from '../core/theme/designTokens';
import { textSize } from '../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, Text } from '../ui/ui';
import { WeatherLocationEditor } from './WeatherLocationEditor';
import { LOCATION_LICENSE_URL, LOCATION_SITE, WEATHER_LICENSE_URL, WEATHER_SITE } from './weatherServices';

export interface WeatherSettingsProps {
  /**
   * Called during render, several times per pass, so it should just return a node; onPress is what
   * acts.
   */
  renderSettingRow(title: string, subtitle: string, value: ReactNode, onPress: () => void): ReactNode;
  /** The editor has closed: the caller puts the focus back. */
  onEditorClose(): void;
  onOpenUrl(url: string): void;
}

/** The weather's rows among the settings of a TV. */
export function WeatherSettings({ renderSettingRow, onEditorClose, onOpenUrl }: WeatherSettingsProps) {
  const { t } = useTranslation();
  const { colors, weather, setWeather } = useSettings();
  const { typography } = useTvPlatformMetrics();
  const [isEditing, setIsEditing] = useState(false);

  const edit = () => setIsEditing(true);
  // Runs for each way out of the editor, whether or not a place was chosen.
  const closeEditor = () => {
    setIsEditing(false);
    onEditorClose();
  };
  const size = textSize(typography.description);
  const value = (text: string) => (
    <Text style={[textSize(typography.bodyLarge), styles.value, { color: colors.primary }]}>{text}</Text>
  );
  const note = (text: string) => <Text style={[size, styles.note, { color: colors.textMuted }]}>{text}</Text>;
  // The sources become the subtitle, as in "Photon · © OpenStreetMap", and pressing the row hands
  // the licence address to the caller.
  const credit = (title: string, sources: string[], url: string) =>
    renderSettingRow(title, sources.join(' · '), value(t('settings.legal.open')), () => onOpenUrl(url));
  // Switching off spreads the old settings, so the place is kept for later. Switching on goes
  // through the editor instead, because consent and a place are needed first.
  return (
    <>
      {renderSettingRow(
        t('weather.title'),
        t('weather.settingsSubtitle'),
        value(t(weather.enabled ? 'settings.enabled' : 'settings.disabled')),
        weather.enabled ? () => setWeather({ ...weather, enabled: false }) : edit,
      )}
      {renderSettingRow(
        t('weather.location'),
        weather.location?.label ?? t('weather.notSet'),
        value(t('settings.change')),
        edit,
      )}
      {note(t('weather.disclosure'))}
      {note(t('weather.attribution'))}
      {credit(t('weather.weatherCredit'), ['MET Norway', WEATHER_SITE, 'CC BY 4.0'], WEATHER_LICENSE_URL)}
      {credit(
        t('weather.locationCredit'),
        ['Photon', LOCATION_SITE, '© OpenStreetMap', 'ODbL'],
        LOCATION_LICENSE_URL,
      )}
      {isEditing && <WeatherLocationEditor onClose={closeEditor} />}
    </>
  );
}

const styles = StyleSheet.create({
  value: { fontWeight: '600' },
  note: { paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
