import { useTranslation } from 'react-i18next';
import { providerDeletionText } from '../../browse/providerDeletionText';
import type { ProviderProfile } from '../../core/providerProfile';
import { useIPTVAppState, useIPTVProfiles } from '../../state';
import { showAlert } from '../../ui/ui';
import { useOneAtATime } from './useOneAtATime';

/** What the settings do to providers and their data; people confirm whatever cannot be taken back. */
export function useProviderSettingsController() {
  const { t } = useTranslation();
  const state = useIPTVProfiles();
  const { profiles, currentProfile } = state;
  const { isUpdating } = useIPTVAppState();
  const refresh = useOneAtATime(async () => {
    // Also one that has begun by itself, or before this screen was opened again: it would begin anew.
    if (currentProfile && !isUpdating) await state.loadProfile(currentProfile, true);
  });

  const confirm = (title: string, message: string, action: string, run: () => Promise<unknown>) =>
    showAlert(title, message, [
      { text: t('cancel'), style: 'cancel' },
      { text: action, style: 'destructive', onPress: () => void run() },
    ]);

  return {
    loadProvider(profile: ProviderProfile): void {
      // The library would go on showing the provider before it.
      if (state.libraryScope.type !== 'all')
        state.setLibraryScope({ type: 'profile', profileId: profile.id });
      void state.loadProfile(profile);
    },
    /** The refresh tells of itself what becomes of it. */
    handleManualUpdate: refresh,
    handleDeleteProfile(profileId: string): void {
      const isOnly = profiles.length === 1 && profiles[0]?.id === profileId;
      const question = t('settings.deleteProfileConfirm');
      const text = providerDeletionText(t, question, 'settings.deleteInstead', state);
      confirm(t('deleteProfile'), text, t('delete'), async () => {
        await state.removeProfile(profileId);
        if (isOnly) await state.unloadProfile();
      });
    },
    handleClearCache(): void {
      confirm(t('settings.clearCacheTitle'), t('settings.clearCacheConfirm'), t('clear'), () =>
        state.clearProviderCacheData().then(
          () => showAlert(t('success'), t('settings.clearCacheSuccess')),
          () => showAlert(t('error'), t('settings.clearCacheFailed')),
        ),
      );
    },
    handleLogout(): void {
      confirm(t('settings.logoutTitle'), t('settings.logoutConfirm'), t('settings.logoutCta'), () =>
        state.clearProviderData().catch(() => showAlert(t('error'), t('settings.logoutFailed'))),
      );
    },
  };
}
