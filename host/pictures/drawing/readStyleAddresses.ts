const ADDRESS = /url\(\s*(?:"([^"]*)|'([^']*)|([^)]*))/gi;
/** Descendants inherit all others, and these alone where they ask for it. */
const FOR_ONE_ELEMENT = /^\s*(?:clip-path|mask|filter)\s*:\s*url\([^()"']*\)\s*$/i;
const NOT_INHERITED = /clip-path|mask|filter|\ball\b/i;
/** Other styles and drawings, and lines that no element shows. */
const HIDDEN = /data:[^,:;]*(?:svg|css)|path\(/i;

/** One address in it can fill, frame and mark an element at once. */
const VARIABLE = /(?<![\w-])--/;

export interface StyleAddress {
  /** The element that it leads to. */
  id: string;
  isInherited: boolean;
}

/** What a list of declarations fills, cuts or marks an element with. Throws where that is hidden. */
export function readStyleAddresses(declarations: string): StyleAddress[] {
  const plain = withoutEscapes(declarations);
  const hasAddresses = /url\(/i.test(plain);
  if (
    HIDDEN.test(withoutBreaks(plain)) ||
    (/\binherit\b/i.test(plain) && NOT_INHERITED.test(plain)) ||
    (hasAddresses && (plain !== declarations || VARIABLE.test(plain)))
  )
    throw new Error('The drawing hides a part of itself in its styles');
  if (!hasAddresses) return [];
  return declarations.split(';').flatMap((declaration) =>
    Array.from(declaration.matchAll(ADDRESS), ([, quoted, single, bare = '']) => ({
      id: fragmentOf(quoted ?? single ?? bare),
      isInherited: !FOR_ONE_ELEMENT.test(declaration),
    })),
  );
}

/** The id that an address ends in. */
export function fragmentOf(address: string): string {
  return decodeURIComponent(withoutBreaks(address.slice(address.indexOf('#') + 1)).trim());
}

/** Browsers leave them out of an address. */
export function withoutBreaks(text: string): string {
  return text.replace(/[\t\n\r]/g, '');
}

function withoutEscapes(text: string): string {
  return text.replace(/\\(?:([\da-f]{1,6})\s?)?/gi, (_, code?: string) =>
    code ? String.fromCodePoint(Number.parseInt(code, 16)) : '',
  );
}
