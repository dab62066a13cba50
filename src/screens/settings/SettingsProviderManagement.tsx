import { Fragment, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getProfileDisplayName } from '../../core/profiles/profileDisplayName';
import type { ProviderProfile } from '../../core/providerProfile';
import { useIPTVProfiles } from '../../state';
import { ActionText } from './ActionText';
import { ProviderEditor } from './ProviderEditor';
import { ProviderTile } from './ProviderTile';
import { SectionHeader } from './SectionHeader';
import { SettingRow } from './SettingRow';
import type { ProviderEdit } from './useProviderEdits';

interface SettingsProviderManagementProps {
  onLoad(profile: ProviderProfile): void;
  onDelete(profileId: string): void;
  editOf(profile: ProviderProfile): ProviderEdit;
  children?: ReactNode;
}

export function SettingsProviderManagement({
  onLoad,
  onDelete,
  editOf,
  children,
}: SettingsProviderManagementProps) {
  const { t } = useTranslation();
  const { profiles, currentProfile, unloadProfile } = useIPTVProfiles();
  const [editedId, setEditedId] = useState<string | null>(null);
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
      {profiles.map((profile) => {
        const { id } = profile;
        const name = getProfileDisplayName(profile, profiles);
        const isEdited = id === editedId;
        return (
          <Fragment key={id}>
            <ProviderTile
              isCurrent={id === currentProfile?.id}
              isEdited={isEdited}
              name={name}
              onDelete={() => onDelete(id)}
              onEdit={() => setEditedId(isEdited ? null : id)}
              onEnterCredentials={() => setEditedId(id)}
              onLoad={() => onLoad(profile)}
              profile={profile}
            />
            {isEdited && <ProviderEditor edit={editOf(profile)} name={name} profile={profile} />}
          </Fragment>
        );
      })}
      {children}
    </>
  );
}
