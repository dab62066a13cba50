import { expect, it } from 'vitest';

type Texts = Record<string, string>;

/** All tables by file, as in "./general.de.ts". */
const files = import.meta.glob<Record<string, Texts>>('./*.??.ts', { eager: true });
const keyCounts = {
  general: 208,
  player: 81,
  library: 156,
  settings: 165,
  sync: 161,
  weather: 27,
  editor: 59,
};
const languages = ['en', 'de', 'fr', 'el'];

const textsOf = (table: string, language: string): Texts =>
  Object.assign({}, ...Object.values(files[`./${table}.${language}.ts`] ?? {}));

/** What callers rely on in every language: the keys, the placeholders that they fill and the lines. */
const shapeOf = (texts: Texts) =>
  Object.fromEntries(
    Object.entries(texts).map(([key, text]) => {
      const placeholders = text.match(/\{\{\w+\}\}/g) ?? [];
      return [
        key,
        { written: text.trim() !== '', placeholders: placeholders.sort(), lines: text.split('\n').length },
      ];
    }),
  );

it.each(Object.entries(keyCounts))('%s has %i texts, alike in all languages', (table, count) => {
  const english = textsOf(table, 'en');
  expect(Object.keys(english)).toHaveLength(count);
  for (const language of languages) {
    expect(shapeOf(textsOf(table, language)), language).toEqual(shapeOf(english));
  }
});

it('keeps each key in one table and gives every counted text both plural forms', () => {
  const keys = Object.keys(keyCounts).flatMap((table) => Object.keys(textsOf(table, 'en')));
  expect(new Set(keys).size).toBe(857);
  const withForm = (form: string) =>
    keys.filter((key) => key.endsWith(form)).map((key) => key.slice(0, -form.length));
  expect(withForm('_one')).toEqual(['series.episodeCount']);
  expect(withForm('_other')).toEqual(withForm('_one'));
});

it('never lets a French line begin with "?", "!", ":", ";" or a closing quotation mark', () => {
  const french = Object.keys(keyCounts).flatMap((table) => Object.values(textsOf(table, 'fr')));
  expect(french.filter((text) => / [?!:;»]|« /.test(text))).toEqual([]);
});
