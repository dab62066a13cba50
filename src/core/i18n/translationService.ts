import { createInstance, type Module } from 'i18next';
import { initReactI18next } from 'react-i18next';
import { resolveLanguage } from './resolveLanguage';
import { resources } from './resources';

/**
 * Two forms for every language: one for 1, the other for all other numbers. The language's own plural rules ask for
 * forms that no text has, such as the French one for millions, and the text would fall back to English.
 */
const pluralForms: Module & { addLookupKeys: (...args: unknown[]) => void } = {
  type: 'i18nFormat',
  addLookupKeys(lookupKeys, key, _language, _namespace, parameters) {
    const { count } = parameters as { count?: unknown };
    if (typeof count === 'number') (lookupKeys as string[]).push(`${key}_${count === 1 ? 'one' : 'other'}`);
  },
};

/** Looks texts up by key; a change of the language redraws every screen that shows them. */
export const translationService = createInstance();

translationService
  .use(pluralForms)
  .use(initReactI18next)
  .init({
    resources,
    lng: resolveLanguage(),
    fallbackLng: 'en',
    // All texts are in memory: the service answers as soon as this module is loaded.
    initAsync: false,
    // A key such as "home" has a text of its own and also begins other keys.
    keySeparator: false,
    nsSeparator: false,
    interpolation: { escapeValue: false },
  });
