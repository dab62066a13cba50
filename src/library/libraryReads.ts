import { kindOfSection } from './keys/librarySection';
import type {
  LibraryCategory,
  LibraryChannel,
  LibraryKind,
  LibraryMovie,
  LibrarySection,
  LibrarySeries,
} from './libraryTypes';

type ItemQuery<T> = (
  providerId: string,
  options: { categoryId: string; includeAdult: boolean; limit: number; offset: number },
) => Promise<T[]>;
type ItemRead<T> = (providerId: string, itemId: string) => Promise<T | null>;

/** What the user's edits need to know of the published library. */
export interface LibraryReads {
  listCategories(providerId: string, kind: LibraryKind): Promise<LibraryCategory[]>;
  queryChannels: ItemQuery<LibraryChannel>;
  queryMovies: ItemQuery<LibraryMovie>;
  querySeries: ItemQuery<LibrarySeries>;
  getChannelById: ItemRead<LibraryChannel>;
  getMovieById: ItemRead<LibraryMovie>;
  getSeriesById: ItemRead<LibrarySeries>;
}

type LibraryItem = LibraryChannel | LibraryMovie | LibrarySeries;

const ROWS_PER_READ = 500;

export function readSectionCategories(
  reads: LibraryReads,
  providerId: string,
  section: LibrarySection,
): Promise<LibraryCategory[]> {
  return reads.listCategories(providerId, kindOfSection(section));
}

/** Every item of the category, adult ones included, in the provider's order. */
export async function readCategoryItems(
  reads: LibraryReads,
  providerId: string,
  section: LibrarySection,
  categoryId: string,
): Promise<LibraryItem[]> {
  const queries = { live: reads.queryChannels, vod: reads.queryMovies, series: reads.querySeries };
  const items: LibraryItem[] = [];
  for (;;) {
    const page = { categoryId, includeAdult: true, limit: ROWS_PER_READ, offset: items.length };
    const rows: LibraryItem[] = await queries[section](providerId, page);
    items.push(...rows);
    if (rows.length < ROWS_PER_READ) return items;
  }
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
