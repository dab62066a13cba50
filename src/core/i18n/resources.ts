import { editorDe } from './texts/editor.de';
import { editorEl } from './texts/editor.el';
import { editorEn } from './texts/editor.en';
import { editorFr } from './texts/editor.fr';
import { generalDe } from './texts/general.de';
import { generalEl } from './texts/general.el';
import { generalEn } from './texts/general.en';
import { generalFr } from './texts/general.fr';
import { libraryDe } from './texts/library.de';
import { libraryEl } from './texts/library.el';
import { libraryEn } from './texts/library.en';
import { libraryFr } from './texts/library.fr';
import { playerDe } from './texts/player.de';
import { playerEl } from './texts/player.el';
import { playerEn } from './texts/player.en';
import { playerFr } from './texts/player.fr';
import { settingsDe } from './texts/settings.de';
import { settingsEl } from './texts/settings.el';
import { settingsEn } from './texts/settings.en';
import { settingsFr } from './texts/settings.fr';
import { syncDe } from './texts/sync.de';
import { syncEl } from './texts/sync.el';
import { syncEn } from './texts/sync.en';
import { syncFr } from './texts/sync.fr';
import { weatherDe } from './texts/weather.de';
import { weatherEl } from './texts/weather.el';
import { weatherEn } from './texts/weather.en';
import { weatherFr } from './texts/weather.fr';

const en = { ...generalEn, ...settingsEn, ...libraryEn, ...playerEn, ...syncEn, ...weatherEn, ...editorEn };

export type TranslationKey = keyof typeof en;
type Catalogue = Record<TranslationKey, string>;

const de: Catalogue = {
  ...generalDe,
  ...settingsDe,
  ...libraryDe,
  ...playerDe,
  ...syncDe,
  ...weatherDe,
  ...editorDe,
};
const fr: Catalogue = {
  ...generalFr,
  ...settingsFr,
  ...libraryFr,
  ...playerFr,
  ...syncFr,
  ...weatherFr,
  ...editorFr,
};
const el: Catalogue = {
  ...generalEl,
  ...settingsEl,
  ...libraryEl,
  ...playerEl,
  ...syncEl,
  ...weatherEl,
  ...editorEl,
};

export const SUPPORTED_LOCALES = ['en', 'de', 'fr', 'el'] as const;
export type SupportedLocale = (typeof SUPPORTED_LOCALES)[number];

/** All texts stay in memory: a change of the language is complete when its call returns. */
export const resources: Record<SupportedLocale, { translation: Catalogue }> = {
  en: { translation: en },
  de: { translation: de },
  fr: { translation: fr },
  el: { translation: el },
};
