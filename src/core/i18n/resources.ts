import { editorEn } from './texts/editor.en';
import { generalEn } from './texts/general.en';
import { libraryEn } from './texts/library.en';
import { playerEn } from './texts/player.en';
import { settingsEn } from './texts/settings.en';
import { syncEn } from './texts/sync.en';
import { weatherEn } from './texts/weather.en';

const en = {
  ...generalEn,
  ...settingsEn,
  ...libraryEn,
  ...playerEn,
  ...syncEn,
  ...weatherEn,
  ...editorEn,
};

export type TranslationKey = keyof typeof en;

export const SUPPORTED_LOCALES = ['en'] as const;
export type SupportedLocale = (typeof SUPPORTED_LOCALES)[number];

export const resources: Record<SupportedLocale, { translation: Record<TranslationKey, string> }> = {
  en: { translation: en },
};
