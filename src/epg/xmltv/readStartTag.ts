import { isNameCode, isNameStartCode, isSpaceCode } from './xmlNames';

const COLON = 0x3a;
const SLASH = 0x2f;
const EQUALS = 0x3d;
const GREATER = 0x3e;
const DOUBLE_QUOTE = 0x22;
const SINGLE_QUOTE = 0x27;

export interface StartTag {
  name: string;
  attributeNames: string[];
  isEmptyElement: boolean;
  /** Just after the final ">". */
  end: number;
}

function skipSpace(text: string, at: number): number {
  let next = at;
  while (isSpaceCode(text.charCodeAt(next))) next++;
  return next;
}

function skipName(text: string, at: number): number {
  let next = at;
  while (isNameCode(text.charCodeAt(next))) next++;
  return next;
}

/** Just after the quoted value, or -1 when there is none, it does not end, or it holds "<". */
function skipValue(text: string, at: number): number {
  const quote = text.charCodeAt(at);
  if (quote !== DOUBLE_QUOTE && quote !== SINGLE_QUOTE) return -1;
  for (let next = at + 1; next < text.length; next++) {
    const code = text.charCodeAt(next);
    if (code === quote) return next + 1;
    if (code === 0x3c) return -1;
  }
  return -1;
}

/** Reads the start tag whose "<" stands at `at`; nothing when it is malformed or not yet complete. */
export function readStartTag(text: string, at: number): StartTag | undefined {
  const nameStart = at + 1;
  const first = text.charCodeAt(nameStart);
  if (!isNameStartCode(first) || first === COLON) return undefined;
  let next = skipName(text, nameStart);
  const name = text.slice(nameStart, next);
  const attributeNames: string[] = [];

  for (;;) {
    const afterSpace = skipSpace(text, next);
    const code = text.charCodeAt(afterSpace);
    if (code === GREATER || (code === SLASH && text.charCodeAt(afterSpace + 1) === GREATER)) {
      const isEmptyElement = code === SLASH;
      const end = afterSpace + (isEmptyElement ? 2 : 1);
      return { name, attributeNames, isEmptyElement, end };
    }
    if (afterSpace === next || !isNameStartCode(code)) return undefined;
    const nameEnd = skipName(text, afterSpace);
    attributeNames.push(text.slice(afterSpace, nameEnd));
    const equals = skipSpace(text, nameEnd);
    if (text.charCodeAt(equals) !== EQUALS) return undefined;
    next = skipValue(text, skipSpace(text, equals + 1));
    if (next === -1) return undefined;
  }
}
