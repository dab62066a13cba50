import { deviceFacts } from '../../native/deviceFacts';
import { SUPPORTED_LOCALES, type SupportedLocale } from './resources';

type DeviceLocale = { languageCode?: string; languageTag?: string };

const isSupported = (code: string | undefined): code is SupportedLocale =>
  SUPPORTED_LOCALES.some((locale) => locale === code);

/** The first of the preferred languages that has texts; English when none has. */
export function resolveLanguageFromLocales(locales: readonly DeviceLocale[]): SupportedLocale {
  const codes = locales.flatMap(({ languageCode, languageTag }) => [
    languageCode?.toLowerCase(),
    languageTag?.toLowerCase().split('-')[0],
  ]);
  return codes.find(isSupported) ?? 'en';
}

/** The language of the device at this moment. */
export function resolveLanguage(locales: readonly DeviceLocale[] = deviceFacts.locales()): SupportedLocale {
  return resolveLanguageFromLocales(locales);
}
