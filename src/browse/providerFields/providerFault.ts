import type { TFunction } from 'i18next';
import type { TranslationKey } from '../../core/i18n/resources';
import type { PortalRefusal } from '../../providers/checkAccount';

/** What is wrong with a provider as it is typed. */
export type ProviderFault = TranslationKey | PortalRefusal;

export const providerFaultText = (t: TFunction, fault: ProviderFault): string =>
  typeof fault === 'string' ? t(fault) : `${t('stalker.authFailed')} ${fault.reason}`;
