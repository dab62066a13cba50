/*
 * Lists the saved providers under a row that starts adding a new one. Profiles and the current one
 * come from the shared state; loading and deleting are left to the caller, and extra children
 * follow the tiles.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { ProviderProfile } from '../../core/providerProfile';
import { useIPTVProfiles } from '../../state';
import { ActionText } from './ActionText';
import { ProviderTile } from './ProviderTile';
import { SectionHeader } from './SectionHeader';
import { SettingRow } from './SettingRow';

interface ProviderSettingsProps {
  /**
   * Loading hands over the whole profile, deleting just its id.
   */
  onLoad(profile: ProviderProfile): void;
  onDelete(profileId: string): void;
  children?: ReactNode;
}

export function ProviderSettings({ onLoad, onDelete, children }: ProviderSettingsProps) {
  const { t } = useTranslation();
  // currentProfile may be missing; then no tile is marked as current.
  const { profiles, currentProfile, unloadProfile } = useIPTVProfiles();
  return (
    <>
      <SectionHeader title={t('providers')} />
      <SettingRow
        id="addProvider"
        // The home screen asks for a provider when none is loaded.
        onPress={() => void unloadProfile()}
        title={t('settings.addProvider')}
        value={<ActionText>{t('add')}</ActionText>}
      />
      {profiles.map((profile) => (
        <ProviderTile
          key={profile.id}
          isCurrent={profile.id === currentProfile?.id}
          onDelete={() => onDelete(profile.id)}
          onLoad={() => onLoad(profile)}
          profile={profile}
          profiles={profiles}
        />
      ))}
      {children}
    </>
  );
}
