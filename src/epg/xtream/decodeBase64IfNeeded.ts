import { decodeUtf8Bytes } from '../../core/displayText/decodeUtf8Bytes';
import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';

const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;
// Tabs and line ends belong to descriptions.
const CONTROL_CHARACTER = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/;

function decodeBase64(text: string): string | null {
  if (text.length % 4 !== 0 || !BASE64.test(text)) return null;
  const decoded = decodeUtf8Bytes(Uint8Array.from(atob(text), (character) => character.charCodeAt(0)));
  return decoded && !CONTROL_CHARACTER.test(decoded) ? decoded : null;
}

/** Most Xtream servers encode titles and descriptions, some send them plain. */
export function decodeBase64IfNeeded(text: string): string;
export function decodeBase64IfNeeded(text: string | null | undefined): string | null | undefined;
export function decodeBase64IfNeeded(text: string | null | undefined): string | null | undefined {
  return text && normalizeDisplayText(decodeBase64(text) ?? text);
}
