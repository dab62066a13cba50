import { normalizeStalkerCategoryId } from '../../core/providerAddresses/stalkerIds';
import { isJsonObject } from '../jsonObject';
import { textValue } from '../series/pickFirst';

export interface StalkerCategory {
  id: string;
  name: string;
  /** Stands for all items of the section. */
  wildcard: boolean;
  isAdult: boolean;
}

const ALL: StalkerCategory = { id: '*', name: 'All', wildcard: true, isAdult: false };
const ADULT_NAME = /adult|xxx|18\+/i;

export const isOne = (value: unknown) => value === 1 || value === '1';
export const isZero = (value: unknown) => value === 0 || value === '0';

export function normalizeStalkerCategories(list: unknown): StalkerCategory[] {
  const categories = new Map<string, StalkerCategory>();
  for (const entry of Array.isArray(list) ? list : []) {
    const id = normalizeStalkerCategoryId(entry);
    if (!id || categories.has(id)) continue;
    const record = isJsonObject(entry) ? entry : {};
    const name = textValue(record.title ?? record.name ?? record.category_name) ?? id;
    const isAdult =
      isOne(record.adult) || isOne(record.censored) || record.is_adult === 1 || ADULT_NAME.test(name);
    categories.set(id, { id, name, wildcard: id === '*', isAdult });
  }
  return [...categories.values()];
}

/** The categories that together hold each item: "all items" counts only where there is no other. */
export function chooseStalkerCategories(categories: readonly StalkerCategory[]): StalkerCategory[] {
  const named = categories.filter(({ wildcard }) => !wildcard);
  if (named.length > 0) return named;
  return categories.length > 0 ? [...categories] : [ALL];
}
