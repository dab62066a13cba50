/** Accents, and the vowels that Arabic texts rarely write. */
const COMBINING_MARKS = /[\u0300-\u036f\u064b-\u065f]/g;
/** Text that needs nothing but lower case to become a key of any kind. */
export const PLAIN_WORDS = /^[\x21-\x7e]+(?: [\x21-\x7e]+)*$/;

/** Letters that Unicode does not take apart, as people write them who lack the key: no remote has one for "œ" or "ı". */
export const SEARCHED_AS: Readonly<Record<string, string>> = {
  œ: 'oe',
  æ: 'ae',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ı: 'i',
  ß: 'ss',
  ς: 'σ',
};
const OWN_LETTERS = new RegExp(`[${Object.keys(SEARCHED_AS).join('')}]`, 'g');

/** The one form in which names and titles are searched and sorted: no case, no accents, plain letters, single blanks. */
export function normalizeProviderLibrarySearchText(value: unknown): string {
  if (typeof value !== 'string' && typeof value !== 'number') return '';
  const text = String(value);
  // Imports make a key for hundreds of thousands of names; most need nothing but lower case.
  if (PLAIN_WORDS.test(text)) return text.toLowerCase();
  return text
    .trim()
    .normalize('NFD')
    .replace(COMBINING_MARKS, '')
    .toLowerCase()
    .replace(OWN_LETTERS, (letter) => SEARCHED_AS[letter]!)
    .replace(/\s+/g, ' ');
}
