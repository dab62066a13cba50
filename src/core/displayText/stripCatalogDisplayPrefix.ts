import { normalizeMojibakeText } from './normalizeDisplayText';

const SEPARATOR = '[|¦ǀ｜∣❘❙❚┃│]';
const CATALOG_PREFIXES = new RegExp(
  `^(?:\\s*(?:${SEPARATOR}\\s*)?(?:[a-z]{2}|4K|UHD|FHD|HD|SD|HEVC|H\\.?265)\\s*${SEPARATOR}\\s*)+`,
  'i',
);

/** "DE | HD | Das Erste" as "Das Erste"; a name that is nothing but prefixes stays. */
export function stripCatalogDisplayPrefix<T>(value: T): T {
  if (typeof value !== 'string') return value;
  const repaired = normalizeMojibakeText(value);
  return (repaired.trim().replace(CATALOG_PREFIXES, '') || repaired) as T & string;
}
