import type { CountedKey, Texts, TranslationKey } from './texts/en';

export type { CountedKey, TranslationKey };

export const SUPPORTED_LOCALES = ['en', 'de', 'fr', 'el'] as const;
export type SupportedLocale = (typeof SUPPORTED_LOCALES)[number];

/** Each language is a file of its own: a screen waits for the one that it shows, not for four. */
export const resources: Record<SupportedLocale, () => Promise<{ texts: Texts }>> = {
  en: () => import('./texts/en'),
  de: () => import('./texts/de'),
  fr: () => import('./texts/fr'),
  el: () => import('./texts/el'),
};
