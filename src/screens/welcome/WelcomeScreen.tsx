import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { providerDeletionText } from '../../browse/providerDeletionText';
import { providerFaultText } from '../../browse/providerFields/providerFault';
import { isTV } from '../../core/device/runtimePlatform';
import type { ProviderProfile } from '../../core/providerProfile';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { useIPTVAppState, useIPTVProfiles } from '../../state';
import { AppScreen } from '../../tv/frames/AppScreen';
import { StyleSheet, showAlert, useHardwareBack } from '../../ui/ui';
import { AddProviderForm } from './AddProviderForm';
import { FirstStart } from './FirstStart';
import { SavedProviderList } from './SavedProviderList';
import { SubmitScrim } from './SubmitScrim';
import { useWelcome } from './useWelcome';

export interface WelcomeScreenProps {
  /** Offers to restore a backup while nothing is saved yet. */
  syncCard?: ReactNode;
}

/** What the home screen shows while there is no provider to show. */
export function WelcomeScreen({ syncCard }: WelcomeScreenProps) {
  const { t } = useTranslation();
  const profilesValue = useIPTVProfiles();
  const { error: loadError } = useIPTVAppState();
  const welcome = useWelcome(profilesValue);
  const { profiles, removeProfile } = profilesValue;
  const { isFormShown, isSubmitting, fault, openForm, closeForm, select } = welcome;
  const hasProfiles = profiles.length > 0;
  // A failure of a provider that has been deleted since is no news, nor is one for the form of another.
  const error = fault ? providerFaultText(t, fault) : hasProfiles && !isFormShown ? loadError : null;

  useHardwareBack(() => {
    closeForm();
    return true;
  }, isFormShown);

  const deletionText = (name: string) =>
    providerDeletionText(t, t('deleteConfirmation', { name }), 'welcome.deleteInstead', profilesValue);
  const confirmDelete = ({ id, name }: ProviderProfile) =>
    showAlert(t('deleteProfile'), deletionText(name), [
      { text: t('cancel'), style: 'cancel' },
      { text: t('delete'), style: 'destructive', onPress: () => void removeProfile(id) },
    ]);

  return (
    <AppScreen style={styles.screen} tvSafePadding={false}>
      {isFormShown ? (
        <AddProviderForm {...welcome} error={error} hasProfiles={hasProfiles} />
      ) : hasProfiles ? (
        <SavedProviderList
          error={error}
          onAdd={openForm}
          onDelete={confirmDelete}
          onSelect={select}
          profiles={profiles}
        />
      ) : (
        <FirstStart error={error} onAdd={openForm} syncCard={syncCard} />
      )}
      {isSubmitting && (isFormShown || hasProfiles) && (
        <SubmitScrim onBack={isTV && isFormShown ? closeForm : undefined} />
      )}
    </AppScreen>
  );
}

const glow = withAlpha(colors.brandNavy, 0.55);

const styles = StyleSheet.create({
  screen: { backgroundImage: `radial-gradient(ellipse 75% 60% at 50% 0%, ${glow}, transparent)` },
});
