import { normalizeEpgSourceUrl } from '../../core/providerAddresses/epgSourceUrls';

export type JsonRecord = Record<string, unknown>;

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const isText = (value: unknown): value is string => typeof value === 'string';

/** Blanks are no content; the text itself stays as it is. */
export const isFilledText = (value: unknown): value is string => isText(value) && value.trim() !== '';

export const isDateText = (value: unknown): value is string =>
  isText(value) && !Number.isNaN(Date.parse(value));

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

/** Revisions count from 1. */
export const isRevision = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 1;

export const hasOnly = (record: JsonRecord, names: readonly string[]): boolean =>
  Object.keys(record).every((name) => names.includes(name));

/** Each of the names and no other. */
export const hasExactly = (record: JsonRecord, names: readonly string[]): boolean =>
  Object.keys(record).length === names.length && names.every((name) => Object.hasOwn(record, name));

/** The named members in the order of the names: where text is compared or authenticated, order counts. */
export function pick<T extends object, K extends keyof T>(record: T, names: readonly K[]): Pick<T, K> {
  return Object.fromEntries(names.map((name) => [name, record[name]])) as Pick<T, K>;
}

/** What the forms take for one: a digit too many in an address must not keep everything else from travelling. */
export const isHttpAddress = (text: string): boolean => normalizeEpgSourceUrl(text) !== undefined;
