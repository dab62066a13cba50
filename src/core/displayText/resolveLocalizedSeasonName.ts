import { normalizeMojibakeText } from './normalizeDisplayText';

const GENERIC_SEASON_NAME = /^(?:season|staffel|saison|sezon|temporada|stagione|seizoen|σεζόν)\s*\d+$/iu;

/** A provider's "Staffel 2" gives way to the title in the user's own language, a season's own name stays. */
export function resolveLocalizedSeasonName(
  name: string,
  seasonNumber: number | undefined,
  fallback: string,
): string {
  const cleaned = normalizeMojibakeText(name).trim();
  const isGeneric = Number.isFinite(seasonNumber) && GENERIC_SEASON_NAME.test(cleaned);
  return isGeneric ? fallback : cleaned || fallback;
}
