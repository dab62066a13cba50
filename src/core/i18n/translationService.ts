import { type BackendModule, createInstance, type Module } from 'i18next';
import { initReactI18next } from 'react-i18next';
import { formatNumber } from './formatNumber';
import { resolveLanguage } from './resolveLanguage';
import { resources, type SupportedLocale } from './resources';

/**
 * Two forms for every language: one for 1, the other for all other numbers. The language's own plural rules ask for
 * forms that no text has, such as the French one for millions, and the text would be missing.
 */
const pluralForms: Module & { addLookupKeys: (...args: unknown[]) => void } = {
  type: 'i18nFormat',
  addLookupKeys(lookupKeys, key, _language, _namespace, parameters) {
    const { count } = parameters as { count?: unknown };
    if (typeof count === 'number') (lookupKeys as string[]).push(`${key}_${count === 1 ? 'one' : 'other'}`);
  },
};

const textFiles: BackendModule = {
  type: 'backend',
  init() {},
  read(language, _namespace, done) {
    resources[language as SupportedLocale]().then(
      ({ texts }) => done(null, texts),
      (error) => done(error, null),
    );
  },
};

/** Looks texts up by key; a change of the language redraws every screen that shows them, once its texts are there. */
export const translationService = createInstance();

// Code that is no component asks for texts as soon as this module is loaded.
await translationService
  .use(textFiles)
  .use(pluralForms)
  .use(initReactI18next)
  .init({
    lng: resolveLanguage(),
    // Every language has every text, so none needs the file of another.
    fallbackLng: false,
    initAsync: false,
    // A key such as "home" has a text of its own and also begins other keys.
    keySeparator: false,
    nsSeparator: false,
    interpolation: {
      // Nothing here is HTML. A number is an amount: what only looks like one, such as a season, is handed over as text.
      escape: (value: unknown) =>
        typeof value === 'number' ? formatNumber(value, translationService.language) : String(value ?? ''),
      useRawValueToEscape: true,
    },
  });
