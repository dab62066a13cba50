import type { TFunction } from 'i18next';
import type { TranslationKey } from '../core/i18n/resources';
import type { IPTVProfilesValue } from '../state/contexts/contextValues';

/**
 * Many delete a provider to type it anew with its new password. Where other devices still have all that was made of it, it
 * comes back with the provider; elsewhere it is gone.
 */
export function providerDeletionText(
  t: TFunction,
  question: string,
  instead: TranslationKey,
  { providerSyncState }: Pick<IPTVProfilesValue, 'providerSyncState'>,
): string {
  const loss = providerSyncState?.automaticSyncEnabled ? [] : [t('deleteProfileLoss')];
  return `${question}\n\n${[...loss, t(instead)].join(' ')}`;
}
