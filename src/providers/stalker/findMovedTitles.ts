import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import type { LibrarySection } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { JsonObject } from '../jsonObject';
import type { CollectedItem } from './collectStalkerSection';
import { categoryIdOf } from './mapStalkerItems';
import { StalkerProviderError } from './StalkerProviderError';
import type { StalkerCategory } from './stalkerCategories';
import type { StalkerPage } from './stalkerPages';

/** One of the library whose category has come whole without it. */
export interface LostTitle {
  section: LibrarySection;
  id: string;
  name: string;
  categoryId?: string;
}

export interface MovedTitle {
  section: LibrarySection;
  item: CollectedItem;
  category: StalkerCategory;
}

export interface TitleSearch {
  /** Those that the portal has for this device. */
  categories: readonly StalkerCategory[];
  /** Those of them that may have more than has come. */
  unread: readonly StalkerCategory[];
  search(text: string, categoryId: string, page: number): Promise<StalkerPage>;
  /** What the library has of a category, the newest first. */
  namesIn(category: StalkerCategory): Promise<readonly Pick<LostTitle, 'id' | 'name'>[]>;
  /** Whether the portal answers another question. */
  isThere(): Promise<boolean>;
}

/** Portals lock out whoever asks too much. */
const MOST_QUESTIONS = 256;
const LONGEST_SEARCH_MS = 60_000;
/** Of answers to one name. Portals that take no notice of it have more, and films that are called "It". */
const MOST_PAGES = 10;
const MOST_FAILURES = 3;

/** Portals keep these as they are, as HTML writes them, or behind a backslash, and some stand for any other. */
const ODD_CHARACTERS = /["'`´%_\\&<>;\p{Cc}]+/u;

/** The longest piece of a name that is the same wherever it is written. */
export function searchTextOf(name: string): string {
  const pieces = name.split(ODD_CHARACTERS).map((piece) => piece.trim());
  return pieces.reduce((longest, piece) => (piece.length > longest.length ? piece : longest));
}

/**
 * Asks the portal by their names for titles that it may have moved to a category of which only the new ones are read.
 * Those that nobody has looked for in the end are left over; what was not found has gone.
 */
export async function findMovedTitles(
  titles: readonly LostTitle[],
  { categories, unread, search, namesIn, isThere }: TitleSearch,
): Promise<{ moved: MovedTitle[]; left: readonly LostTitle[] }> {
  const until = clock.monotonicNow() + LONGEST_SEARCH_MS;
  let questions = 0;
  let hidden: StalkerCategory[] | undefined;

  async function find(
    { id, name }: Pick<LostTitle, 'id' | 'name'>,
    categoryId = '*',
  ): Promise<CollectedItem | undefined> {
    const text = searchTextOf(name);
    let received = 0;
    for (let number = 1; number <= MOST_PAGES; number += 1) {
      questions += 1;
      const { items, totalItems = 0 } = await search(text, categoryId, number);
      const item = items.find((each) => normalizeStalkerMediaId(each) === id);
      received += items.length;
      if (item) return { ...(item as JsonObject), remoteId: id };
      if (received >= totalItems || totalItems > items.length * MOST_PAGES) return undefined;
    }
    return undefined;
  }

  /** Some portals leave out of "all" what is for adults. */
  async function findHidden(): Promise<StalkerCategory[]> {
    const found: StalkerCategory[] = [];
    for (const category of unread.filter(({ isAdult }) => isAdult)) {
      const [newest] = await namesIn(category);
      if (!newest || !(await find(newest))) found.push(category);
    }
    return found;
  }

  async function locate(title: LostTitle): Promise<Omit<MovedTitle, 'section'> | undefined> {
    // Without a name, all would be the answer.
    if (!searchTextOf(title.name)) return undefined;
    const found = await find(title);
    const named = found && categoryIdOf(found);
    if (found && named && named !== '*') {
      const category = categories.find(({ id }) => id === named);
      return category && { item: found, category };
    }
    if (!found) hidden ??= await findHidden();
    for (const category of (found ? unread : hidden) ?? []) {
      const item = await find(title, category.id);
      if (item) return { item, category };
    }
    return undefined;
  }

  const moved: MovedTitle[] = [];
  let failures = 0;
  for (const [index, title] of titles.entries()) {
    if (questions >= MOST_QUESTIONS || clock.monotonicNow() > until)
      return { moved, left: titles.slice(index) };
    try {
      const found = await locate(title);
      if (found) moved.push({ ...found, section: title.section });
      failures = 0;
    } catch (error) {
      if (!(error instanceof StalkerProviderError)) throw error;
      if (!(await isThere())) return { moved, left: titles.slice(index) };
      // It has no use for such questions: what has gone would stay for good.
      failures += 1;
      if (failures === MOST_FAILURES) break;
    }
  }
  return { moved, left: [] };
}
