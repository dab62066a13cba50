const NAME_CODES = new Uint8Array(128);
for (const character of 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_.:-') {
  NAME_CODES[character.charCodeAt(0)] = 1;
}

/** Whether a name may go on with this character. */
export function isNameCode(code: number): boolean {
  return code < 128 && NAME_CODES[code] === 1;
}

/** Whether a name may begin with this character; elements may not begin with a colon, attributes may. */
export function isNameStartCode(code: number): boolean {
  // Of the characters of a name these come after "9" or are the colon.
  return isNameCode(code) && code >= 0x3a;
}

/** The white space of regular expressions. */
export function isSpaceCode(code: number): boolean {
  if (code < 128) return code === 0x20 || (code >= 0x09 && code <= 0x0d);
  return /\s/.test(String.fromCharCode(code));
}
