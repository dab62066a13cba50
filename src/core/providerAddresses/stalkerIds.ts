const CATEGORY_ID_FIELDS = ['id', 'category_id', 'genre_id', 'tv_genre_id', 'cat_id'];
const MEDIA_ID_FIELDS = ['id', 'stream_id', 'remote_stream_id', 'series_id'];

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const idText = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';

/** "*" stands for all items of the portal. */
export function normalizeStalkerCategoryId(value: unknown): string | undefined {
  const id = isRecord(value)
    ? CATEGORY_ID_FIELDS.map((field) => idText(value[field])).find(Boolean)
    : idText(value);
  return id?.toLowerCase() === 'all' ? '*' : id || undefined;
}

export function isStalkerWildcardCategory(value: unknown): boolean {
  return normalizeStalkerCategoryId(value) === '*';
}

/** Portals write "0" where an item has no such id. */
export function normalizeStalkerMediaId(record: unknown): string | undefined {
  if (!isRecord(record)) return undefined;
  return MEDIA_ID_FIELDS.map((field) => idText(record[field])).find((id) => id !== '' && id !== '0');
}

export function isStalkerSessionExpiredMessage(value: unknown): boolean {
  return (
    typeof value === 'string' &&
    /authorization failed|access denied|expired token|session expired|unauthori[sz]ed/i.test(value)
  );
}
