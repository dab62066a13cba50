/*
 * Chooses the language once, when the page loads, and gives its texts by name through t.
 */
import { editorDe } from '../../core/i18n/texts/editor.de';
import { editorEl } from '../../core/i18n/texts/editor.el';
import { editorEn } from '../../core/i18n/texts/editor.en';
import { editorFr } from '../../core/i18n/texts/editor.fr';

const TEXTS = { en: editorEn, de: editorDe, fr: editorFr, el: editorEl };

/**
 * The keys of the English texts without their prefix, so an unknown name does not compile.
 */
type TextName = keyof typeof editorEn extends `libraryEditor.${infer Name}` ? Name : never;

/** The first of the browser's languages that there are texts in. Older phones have no `Object.hasOwn`. */
export const language =
  navigator.languages
    .map((tag) => tag.slice(0, 2).toLowerCase())
    .find((code): code is keyof typeof TEXTS => code in TEXTS) ?? 'en';

export function t(name: TextName, values: Record<string, string | number> = {}): string {
  const text = TEXTS[language][`libraryEditor.${name}`];
  // With { first: 101 }, `{{first}}` becomes 101; a placeholder without a value becomes nothing.
  return text.replace(/\{\{(\w+)\}\}/g, (_, value: string) => String(values[value] ?? ''));
}
