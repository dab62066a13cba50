const COMMENT_OR_TEXT = /<!--[\s\S]*?(?:-->|$)|<!ENTITY\s+([\w.:-]+)\s+(?:"([^"<&%]*)"|'([^'<&%]*)')\s*>/g;

/** More than any drawing program shortens in this way. */
const MOST_LETTERS = 1_000_000;

/**
 * The texts that a drawing names in its document type, for programs that shorten addresses and styles with them.
 * Throws when one of them holds markup, or adds attributes that the elements do not show.
 */
export function readEntities(documentType: string, known: Record<string, string>): Record<string, string> {
  const texts: Record<string, string> = Object.create(known);
  let lettersLeft = MOST_LETTERS;
  const inner = documentType.slice(documentType.indexOf('[') + 1 || documentType.length);
  const others = inner.replace(COMMENT_OR_TEXT, (_, name?: string, quoted = '', single = '') => {
    const text: string = quoted || single;
    if (name && !(name in texts)) {
      Object.defineProperty(texts, name, {
        get() {
          lettersLeft -= text.length;
          if (lettersLeft < 0) throw new Error('The drawing repeats its texts too often');
          return text;
        },
      });
    }
    return '';
  });
  if (/["'%]/.test(others)) throw new Error('The drawing hides a part of its markup');
  return texts;
}
