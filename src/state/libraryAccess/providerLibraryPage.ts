export const PROVIDER_LIBRARY_ACCESS_MAX_LIMIT = 500;
export const PROVIDER_LIBRARY_ACCESS_DEFAULT_LIMIT = 100;

export function clampProviderLibraryLimit(limit: unknown): number {
  if (typeof limit !== 'number' || !Number.isFinite(limit)) return PROVIDER_LIBRARY_ACCESS_DEFAULT_LIMIT;
  return Math.min(Math.max(Math.trunc(limit), 1), PROVIDER_LIBRARY_ACCESS_MAX_LIMIT);
}

export function normalizeProviderLibraryOffset(offset: unknown): number {
  return typeof offset === 'number' && Number.isFinite(offset) ? Math.max(Math.trunc(offset), 0) : 0;
}
