import type { TFunction } from 'i18next';
import type { CountedKey, TranslationKey } from '../../../core/i18n/resources';

export type ProviderSyncTranslator = (
  key: TranslationKey | CountedKey,
  parameters?: Record<string, unknown>,
) => string;

/** All texts of provider sync can name the cloud. */
export const createProviderSyncTranslator =
  (t: TFunction, cloudName: string): ProviderSyncTranslator =>
  (key, parameters) =>
    t(key, { cloud: cloudName, ...parameters });
