import { isNameCode } from './xmlNames';

const NAMED = /^&[A-Za-z_:][\w.:-]*;$/;
const NUMBERED = /^&#(?:(\d+)|x([\da-fA-F]+));$/;
const BEGUN = /^&(?:#x?[\da-fA-F]*|[A-Za-z_:][\w.:-]*)?$/;
const HASH = 0x23;

function isCharacter(value: number): boolean {
  if (value < 0x20) return value === 0x09 || value === 0x0a || value === 0x0d;
  return value <= 0x10ffff && !(value >= 0xd800 && value <= 0xdfff) && value !== 0xfffe && value !== 0xffff;
}

/** Fails unless the text is one whole reference, from "&" to ";". */
function checkReference(reference: string): void {
  if (NAMED.test(reference)) return;
  const [, decimal, hexadecimal] = NUMBERED.exec(reference) ?? [];
  if (!decimal && !hexadecimal) throw new Error('Malformed XMLTV entity');
  const value = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hexadecimal as string, 16);
  if (!isCharacter(value)) throw new Error('Invalid XMLTV character reference');
}

function runEnd(text: string, from: number, to: number): number {
  let at = from;
  for (; at < to; at++) {
    const code = text.charCodeAt(at);
    if (!isNameCode(code) && code !== HASH) break;
  }
  return at;
}

/**
 * Checks the references in a part of the text. `begun` is one that the part before ended inside; the one that
 * this part ends inside is the result, or an empty text.
 */
export function validateXmlEntities(text: string, from: number, to: number, begun = ''): string {
  let at = from;
  if (begun) {
    const end = runEnd(text, from, to);
    if (end === to) return begun + text.slice(from, to);
    checkReference(begun + text.slice(from, end + 1));
    at = end + 1;
  }
  for (at = text.indexOf('&', at); at !== -1 && at < to; at = text.indexOf('&', at)) {
    const end = runEnd(text, at + 1, to);
    if (end === to) {
      const open = text.slice(at, to);
      if (!BEGUN.test(open)) throw new Error('Malformed XMLTV entity');
      return open;
    }
    checkReference(text.slice(at, end + 1));
    at = end + 1;
  }
  return '';
}
