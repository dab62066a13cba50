import 'i18next';
import type { TranslationKey } from './resources';

declare module 'i18next' {
  interface CustomTypeOptions {
    keySeparator: false;
    nsSeparator: false;
    resources: { translation: Record<TranslationKey, string> };
  }
}
