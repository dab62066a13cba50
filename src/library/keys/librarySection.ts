/*
 * Translates between item kinds and library sections, which differ in name for movies.
 */
import type { LibraryItemKind, LibraryKind, LibrarySection } from '../libraryTypes';

const SECTION_BY_KIND: Record<LibraryItemKind, LibrarySection> = {
  live: 'live',
  movie: 'vod',
  series: 'series',
  season: 'series',
  episode: 'series',
};

/**
 * Seasons and episodes do not survive the round trip: their section is `series`, which gives the
 * kind `series` back.
 */
export function kindOfSection(section: LibrarySection): LibraryKind {
  return section === 'vod' ? 'movie' : section;
}

export function sectionOfKind(kind: LibraryItemKind): LibrarySection {
  return SECTION_BY_KIND[kind];
}

export function isLibrarySection(value: unknown): value is LibrarySection {
  return value === 'live' || value === 'vod' || value === 'series';
}
