import type { TFunction } from 'i18next';
import type { TranslationKey } from '../core/i18n/resources';
import type { IPTVProfilesValue } from '../state/contexts/contextValues';

/** Where other devices have all that was made of a provider, it comes back with it. Elsewhere it is gone. */
export const providerDeletionText = (
  t: TFunction,
  question: string,
  instead: TranslationKey,
  { providerSyncState }: Pick<IPTVProfilesValue, 'providerSyncState'>,
): string =>
  providerSyncState?.automaticSyncEnabled
    ? question
    : `${question}\n\n${t('deleteProfileLoss')} ${t(instead)}`;
