import { editorEn } from './editor.en';
import { generalEn } from './general.en';
import { libraryEn } from './library.en';
import { playerEn } from './player.en';
import { settingsEn } from './settings.en';
import { syncEn } from './sync.en';
import { weatherEn } from './weather.en';

export const texts = {
  ...generalEn,
  ...settingsEn,
  ...libraryEn,
  ...playerEn,
  ...syncEn,
  ...weatherEn,
  ...editorEn,
};

export type TranslationKey = keyof typeof texts;
/** Texts that have a form of their own for one. */
export type CountedKey = Extract<TranslationKey, `${string}_one`> extends `${infer Name}_one` ? Name : never;
/** All texts of one language. */
export type Texts = Record<TranslationKey, string>;
