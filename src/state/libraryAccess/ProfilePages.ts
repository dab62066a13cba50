import type { ProviderProfile } from '../../core/providerProfile';
import { eachInTurns } from '../../core/timing/eachInTurns';
import {
  getChannelsByIds,
  getMoviesByIds,
  getSeriesByIds,
  listCategoryItems,
  queryChannels,
  queryMovies,
  querySeries,
} from '../../library/catalogue/catalogueReads';
import type { LibraryItems } from '../../library/catalogue/itemRows';
import { categoryKeyOfId } from '../../library/customization/categoryKeys';
import type { LibrarySectionCustomization } from '../../library/customization/customizationTypes';
import { mergeHugeStoredOrder } from '../../library/customization/storedOrder';
import { sectionOfKind } from '../../library/keys/librarySection';
import type { LibraryKind, LibrarySection } from '../../library/libraryTypes';
import { type Scoped, scopeProviderLibraryItem } from '../../library/scoping/scopeProviderLibraryItem';
import type { StateReads } from '../StateReads';
import { collectPage, type PageMark, type PageReader } from './collectPage';
import { createItemCustomizer, showsProviderItemsAsTheyAre } from './createItemCustomizer';

export interface ItemFilter {
  categoryId?: string;
  search?: string;
  includeAdult: boolean;
}

type RowQuery<T> = (
  providerId: string,
  options: ItemFilter & { limit: number; offset: number },
) => Promise<T[]>;

const ROW_QUERIES: { [K in LibraryKind]: RowQuery<LibraryItems[K]> } = {
  live: queryChannels,
  movie: queryMovies,
  series: querySeries,
};

const ID_QUERIES: { [K in LibraryKind]: (providerId: string, ids: string[]) => Promise<LibraryItems[K][]> } =
  {
    live: getChannelsByIds,
    movie: getMoviesByIds,
    series: getSeriesByIds,
  };

/**
 * The database finds any page of a list that it can filter itself, but to leave out adult items it first sorts all
 * others: near a known place it is faster to read on from there.
 */
const FARTHEST_WALK = 2_000;

/** What is known of the lists while the catalogue stays as it is. */
class CatalogueKnowledge {
  readonly #marks = new Map<string, PageMark[]>();
  #ordered: { list: string; ids: Promise<string[]> } | undefined;

  constructor(readonly revision: number) {}

  /** Where pages of the list ended, the farthest last. */
  marksOf(list: string): PageMark[] {
    const marks = this.#marks.get(list) ?? [{ items: 0, rows: 0 }];
    this.#marks.set(list, marks);
    return marks;
  }

  /** The ids of a list that the user has put in order; only the latest one is kept. */
  ordered(list: string, read: () => Promise<string[]>): Promise<string[]> {
    if (this.#ordered?.list !== list) {
      const ordered = { list, ids: read() };
      this.#ordered = ordered;
      ordered.ids.catch(() => {
        if (this.#ordered === ordered) this.#ordered = undefined;
      });
    }
    return this.#ordered.ids;
  }
}

/** Nothing unless the user has put the items of the category in an order. */
function getStoredOrder(
  section: LibrarySection,
  customization: LibrarySectionCustomization | undefined,
  { categoryId, search }: ItemFilter,
): readonly string[] {
  if (search || !categoryId?.trim()) return [];
  return customization?.itemOrderByCategory[categoryKeyOfId(section, categoryId.trim())] ?? [];
}

/**
 * Reads one profile's items as the user made them. What is left out moves the positions of all that follows, so a
 * page is found from where an earlier one ended: that is kept until the catalogue changes.
 */
export class ProfilePages {
  readonly #services;
  #knowledge = new CatalogueKnowledge(0);

  constructor(services: Pick<StateReads, 'getLibraryCustomization'> & { getCatalogRevision(): number }) {
    this.#services = services;
  }

  /** The reader keeps to the present customisation. */
  createReader<K extends LibraryKind>(
    profile: ProviderProfile,
    kind: K,
    filter: ItemFilter,
  ): PageReader<Scoped<LibraryItems[K]>> {
    const section = sectionOfKind(kind);
    const customization = this.#services.getLibraryCustomization().profiles[profile.id]?.[section];
    const pick = createItemCustomizer(kind, customization, filter.includeAdult);
    const query: RowQuery<LibraryItems[K]> = ROW_QUERIES[kind];
    const readRows =
      (includeAdult: boolean): PageReader<LibraryItems[K]> =>
      (offset, limit) =>
        query(profile.id, { ...filter, includeAdult, offset, limit });
    const isAsProvided = showsProviderItemsAsTheyAre(customization, filter.includeAdult);
    const knowledge = this.#getKnowledge();
    const list = JSON.stringify([profile.id, kind, filter]);

    const readShown: PageReader<LibraryItems[K]> = (offset, limit) => {
      const marks = knowledge.marksOf(list);
      const distance = offset - marks.findLast(({ items }) => items <= offset)!.items;
      if (isAsProvided && (filter.includeAdult || distance > FARTHEST_WALK)) {
        const here = [{ items: offset, rows: offset }];
        return collectPage({ readRows: readRows(filter.includeAdult), pick, marks: here, offset, limit });
      }
      return collectPage({ readRows: readRows(true), pick, marks, offset, limit });
    };

    const storedOrder = getStoredOrder(section, customization, filter);
    const readOrder = async () => {
      const categoryId = filter.categoryId?.trim() ?? '';
      const shown: string[] = [];
      await eachInTurns(await listCategoryItems(profile.id, kind, categoryId), ({ id, isAdult }) => {
        if (pick({ id, categoryId, isAdult: isAdult === 1 } as LibraryItems[K])) shown.push(id);
      });
      return mergeHugeStoredOrder(storedOrder, shown);
    };
    const readOrdered: PageReader<LibraryItems[K]> = async (offset, limit) => {
      const ids = (await knowledge.ordered(list, readOrder)).slice(offset, offset + limit);
      const items: LibraryItems[K][] = await ID_QUERIES[kind](profile.id, ids);
      return items.flatMap((item) => pick(item) ?? []);
    };
    const read = storedOrder.length > 0 ? readOrdered : readShown;
    return async (offset, limit) =>
      (await read(offset, limit)).map((item) => scopeProviderLibraryItem(item, profile));
  }

  #getKnowledge(): CatalogueKnowledge {
    const revision = this.#services.getCatalogRevision();
    if (this.#knowledge.revision !== revision) this.#knowledge = new CatalogueKnowledge(revision);
    return this.#knowledge;
  }
}
