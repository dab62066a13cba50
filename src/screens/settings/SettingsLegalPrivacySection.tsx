import { useTranslation } from 'react-i18next';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { typography } from '../../core/theme/designTokens';
import { deviceFacts } from '../../native/deviceFacts';
import { StyleSheet, Text } from '../../ui/ui';
import { ActionText } from './ActionText';
import { SectionHeader } from './SectionHeader';
import { SettingRow } from './SettingRow';
import { SettingsCard } from './SettingsCard';
import { getPlatformHelpUrl, LEGAL_URLS } from './website';

const PAGES = [
  'imprint',
  'privacy',
  'support',
  'platformGuide',
  'terms',
  'contentRights',
  'openSource',
] as const;

interface SettingsLegalPrivacySectionProps {
  onOpenUrl(url: string | null): void;
  onVersionPress(): void;
}

/** Who made the app, what holds for its use, and how to use it. */
export function SettingsLegalPrivacySection({ onOpenUrl, onVersionPress }: SettingsLegalPrivacySectionProps) {
  const { t, i18n } = useTranslation();
  const { version = '', androidVersionCode: build = '' } = deviceFacts.app;
  const urls = { ...LEGAL_URLS, platformGuide: getPlatformHelpUrl(platformOS, isTV, i18n.language) };
  return (
    <>
      <SectionHeader title={t('settings.legal.title')} />
      <SettingsCard pill={t('legal.noContentIncluded')} title={t('legal.playerOnlyTitle')}>
        <Text style={styles.notice}>{t('legal.playerOnlyNotice')}</Text>
      </SettingsCard>
      {PAGES.map((page) => (
        <SettingRow
          key={page}
          id={page}
          onPress={() => onOpenUrl(urls[page])}
          subtitle={t(`settings.legal.${page}Subtitle`)}
          title={t(`settings.legal.${page}`)}
          value={<ActionText>{t('settings.legal.open')}</ActionText>}
        />
      ))}
      <SettingRow
        id="version"
        onPress={onVersionPress}
        subtitle={t('settings.legal.versionValue', { version, build })}
        title={t('settings.legal.version')}
        value={<ActionText tone="textDim">{`${version} (${build})`}</ActionText>}
      />
    </>
  );
}

const styles = StyleSheet.create({ notice: { ...typography.caption, color: colors.textDim } });
