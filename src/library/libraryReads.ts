import { kindOfSection } from './keys/librarySection';
import type {
  LibraryCategory,
  LibraryChannel,
  LibraryKind,
  LibraryMovie,
  LibrarySection,
  LibrarySeries,
} from './libraryTypes';

type ItemRead<T> = (providerId: string, itemId: string) => Promise<T | null>;

/** What a list to edit shows of an item. */
export interface LibraryItemFacts {
  id: string;
  name: string;
  isAdult: 0 | 1;
}

/** What the user's edits need to know of the published library. */
export interface LibraryReads {
  listCategories(providerId: string, kind: LibraryKind): Promise<LibraryCategory[]>;
  listCategoryItems(providerId: string, kind: LibraryKind, categoryId: string): Promise<LibraryItemFacts[]>;
  getChannelById: ItemRead<LibraryChannel>;
  getMovieById: ItemRead<LibraryMovie>;
  getSeriesById: ItemRead<LibrarySeries>;
}

export type LibraryItem = LibraryChannel | LibraryMovie | LibrarySeries;

export function readSectionCategories(
  reads: LibraryReads,
  providerId: string,
  section: LibrarySection,
): Promise<LibraryCategory[]> {
  return reads.listCategories(providerId, kindOfSection(section));
}

/** Every item of the category, adult ones included, in the provider's order. */
export function readCategoryItems(
  reads: LibraryReads,
  providerId: string,
  section: LibrarySection,
  categoryId: string,
): Promise<LibraryItemFacts[]> {
  return reads.listCategoryItems(providerId, kindOfSection(section), categoryId);
}

export function readLibraryItem(
  reads: LibraryReads,
  providerId: string,
  section: LibrarySection,
  itemId: string,
): Promise<LibraryItem | null> {
  const readers = { live: reads.getChannelById, vod: reads.getMovieById, series: reads.getSeriesById };
  return readers[section](providerId, itemId);
}
