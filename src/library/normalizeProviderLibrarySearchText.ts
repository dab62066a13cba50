const COMBINING_MARKS = /[\u0300-\u036f]/g;
/** Text that needs nothing but lower case to become a key of any kind. */
export const PLAIN_WORDS = /^[\x21-\x7e]+(?: [\x21-\x7e]+)*$/;

/** The one form in which names and titles are searched and sorted: no case, no accents, one sigma, single blanks. */
export function normalizeProviderLibrarySearchText(value: unknown): string {
  if (typeof value !== 'string' && typeof value !== 'number') return '';
  const text = String(value);
  // Imports make a key for hundreds of thousands of names; most need nothing but lower case.
  if (PLAIN_WORDS.test(text)) return text.toLowerCase();
  return text
    .trim()
    .normalize('NFD')
    .replace(COMBINING_MARKS, '')
    .replace(/[ßẞ]/g, 'ss')
    .toLowerCase()
    .replace(/ς/g, 'σ')
    .replace(/\s+/g, ' ');
}
