/*
 * Compares the translation tables of all listed languages so that a text can be swapped for its
 * translation without losing a key, a placeholder or a line. Vite's glob import loads the tables
 * eagerly, textsOf picks one by table and language, and shapeOf reduces it to the parts that must
 * agree, with English as the reference. Further tests look at the keys across tables, the app's
 * name and French spacing. The two lists of names below decide what gets tested; a file that
 * matches the glob but isn't covered by them is loaded and then ignored.
 */
import { expect, it } from 'vitest';

/**
 * Keys are plain strings here because one type has to fit every table; the exact keys are compared
 * at run time instead.
 */
type Texts = Record<string, string>;

/** All tables by file, as in "./general.de.ts". */
const files = import.meta.glob<Record<string, Texts>>('./*.??.ts', { eager: true });
/**
 * Each name is the first part of a file name. A new table must be added here, or none of the tests
 * below reads it.
 */
const tables = ['general', 'player', 'library', 'settings', 'sync', 'weather', 'editor'];
/**
 * English is in the list too: its comparison with itself passes trivially, but the test of the
 * app's name needs it.
 */
const languages = ['en', 'de', 'fr', 'el'];

/**
 * Merges all exports of one file, so the name of the exported constant doesn't matter: ('sync',
 * 'fr') reads "./sync.fr.ts" and yields the entries of syncFr. A file that doesn't exist gives an
 * empty table instead of an exception, which is why the shape test first checks that English isn't
 * empty.
 */
const textsOf = (table: string, language: string): Texts =>
  Object.assign({}, ...Object.values(files[`./${table}.${language}.ts`] ?? {}));

/** What callers rely on in every language: the keys, the placeholders that they fill and the lines. */
const shapeOf = (texts: Texts) =>
  Object.fromEntries(
    Object.entries(texts).map(([key, text]) => {
      // match returns null when a text has no placeholder, hence the empty list. Repeats are kept,
      // so a text with {{cloud}} twice must have it twice in every language. Only word characters
      // directly between the braces count; a marker with spaces inside them isn't found.
      const placeholders = text.match(/\{\{\w+\}\}/g) ?? [];
      // Sorting lets a translation reorder its placeholders: {{location}}, {{temperature}},
      // {{condition}} in weather.summary becomes condition, location, temperature whatever the
      // word order. A text without a line break counts as 1 line, and one made of spaces alone
      // counts as not written.
      return [
        key,
        { written: text.trim() !== '', placeholders: placeholders.sort(), lines: text.split('\n').length },
      ];
    }),
  );

// Runs once per table, with the table's name in the test title, so a mismatch in one table doesn't
// hide those in another.
it.each(tables)('%s has the same texts in all languages', (table) => {
  // The reference side of the comparison; a key added to English alone makes the other languages
  // fail here until they have it as well.
  const english = textsOf(table, 'en');
  // Without this, a misspelt table name would pass: every language would yield an empty table, and
  // empty equals empty.
  expect(english).not.toEqual({});
  // The first language that differs ends the test for this table, so later languages may still
  // have differences once it is corrected.
  for (const language of languages) {
    // The second argument of expect labels a failure with the language. toEqual ignores the order
    // of object keys, so a translation may list its entries in another order than English.
    expect(shapeOf(textsOf(table, language)), language).toEqual(shapeOf(english));
  }
});

// Reading English is enough for both rules, since the shape test holds the other languages to the
// same keys.
it('keeps each key in one table and gives every counted text both plural forms', () => {
  // Flattened into a list rather than merged into one object, because merging would silently drop
  // the duplicates that the next check looks for.
  const keys = tables.flatMap((table) => Object.keys(textsOf(table, 'en')));
  // indexOf finds the first position of a key, so just the second and later occurrences remain.
  // With keys a, b, a the last one has index 2 but indexOf 0, and the failure shows "a".
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
  // Returns the keys with this ending, cut off by its length:
  // "providerSync.blocked.tooManyAttemptsRetry_one" loses 4 characters and the "_other" key loses
  // 6, which leaves the same base for both.
  const withForm = (form: string) =>
    keys.filter((key) => key.endsWith(form)).map((key) => key.slice(0, -form.length));
  // Proves that the search finds something. If no key had either ending, the comparison below
  // would pass on two empty lists.
  expect(withForm('_one')).toContain('series.episodeCount');
  // Arrays are compared in order, so the "_other" keys must follow the same sequence as the "_one"
  // keys in the English tables, besides having the same bases.
  expect(withForm('_other')).toEqual(withForm('_one'));
});

// The name may stand alone in a text, as in weather.disclosure; what fails is the spelling or the
// added second word listed in the pattern, in upper or lower case.
it('calls the app by one name', () => {
  // Collects the texts of all 7 tables in all 4 languages into one list. The keys are dropped, so
  // a failure shows the offending text but not its key or language.
  const texts = languages.flatMap((language) =>
    tables.flatMap((table) => Object.values(textsOf(table, language))),
  );
  // Comparing the filtered list with an empty one prints every offending text at once. The pattern
  // has no g flag, so test keeps no position from one text to the next.
  expect(texts.filter((text) => /RedizevOdeziz|Velmora (Player|Suite)/i.test(text))).toEqual([]);
});

// A line can break at an ordinary space, which would push the mark after it onto the next line.
// French puts a space there, so it has to be a non-breaking one.
it('never lets a French line begin with "?", "!", ":", ";" or a closing quotation mark', () => {
  // Takes every table, so a French text added to any of them has to follow the spacing rule too.
  const french = tables.flatMap((table) => Object.values(textsOf(table, 'fr')));
  // Finds an ordinary space before one of the marks, or after an opening «, which would otherwise
  // be left alone at the end of a line. A colon without a space, as in 12:30, passes.
  expect(french.filter((text) => / [?!:;»]|« /.test(text))).toEqual([]);
});
