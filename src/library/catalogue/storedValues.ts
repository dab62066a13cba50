/** How loosely typed provider values become column values. */

import { isVisibleText } from '../../core/displayText/normalizeDisplayText';
import { decodeXmlReferences } from '../epgLookup/decodeXmlReferences';

export function textOrNull(value: unknown): string | null {
  if (typeof value === 'string') return value.trim() || null;
  return typeof value === 'number' ? String(value) : null;
}

export function textOr(value: unknown, fallback: string): string {
  return textOrNull(value) ?? fallback;
}

/** Many providers write "<" and ">" as HTML does, and some a blank in place of a name. */
export function nameOr(value: unknown, fallback: string): string {
  const name = decodeXmlReferences(textOr(value, fallback));
  return isVisibleText(name) ? name : fallback;
}

export function numberOrNull(value: unknown): number | null {
  if (typeof value !== 'number' && typeof value !== 'string') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

export function wholeNumberOrNull(value: unknown): number | null {
  const number = numberOrNull(value);
  return number === null ? null : Math.trunc(number);
}

/** A place in a list: a whole number from 0. */
export function orderOr(value: unknown, fallback: number): number {
  return Math.max(0, wholeNumberOrNull(value) ?? Math.trunc(fallback));
}

export function adultFlag(value: unknown): 0 | 1 {
  return value === true || value === 1 || value === '1' ? 1 : 0;
}
