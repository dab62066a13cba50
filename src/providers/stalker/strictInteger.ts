import { invalidResponse } from './StalkerProviderError';

/** A whole number of a reply, which portals write as number or text; nothing when it is absent. */
export function strictInteger(value: unknown, label: string, minimum = 0): number | undefined {
  if (value === undefined || value === null || value === '') return undefined;
  const number = typeof value === 'string' && /^\d+$/.test(value.trim()) ? Number(value) : value;
  if (!Number.isSafeInteger(number) || (number as number) < minimum)
    throw invalidResponse(`invalid ${label}`);
  return number as number;
}
