/**
 * Decodes the five named XML entities and numeric character references in a single pass; other
 * text stays untouched.
 */
const REFERENCE = /&(?:(amp|lt|gt|quot|apos)|#x([\da-fA-F]+)|#(\d+));/g;
const NAMED = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

function decodeReference(
  reference: string,
  name?: keyof typeof NAMED,
  hexadecimal?: string,
  decimal?: string,
): string {
  if (name) return NAMED[name];
  const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number.parseInt(decimal as string, 10);
  // `String.fromCodePoint` throws above 0x10ffff, so such a reference stays as written.
  return code <= 0x10ffff ? String.fromCodePoint(code) : reference;
}

/** Each reference once: "&amp;lt;" is the text "&lt;". */
export function decodeXmlReferences(text: string): string {
  return text.indexOf('&') === -1 ? text : text.replace(REFERENCE, decodeReference);
}
