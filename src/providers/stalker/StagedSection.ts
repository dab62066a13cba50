import { type CategoryReading, listCategoryItems } from '../../library/catalogue/catalogueReads';
import type { KeptCategory, KeptItems } from '../../library/catalogue/keepPublishedItems';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection } from '../../library/libraryTypes';
import { type CategoryNote, chooseDueCategories, noteDueAgain, noteMore } from './categoryNotes';
import type { CollectedBatch, CollectedSection } from './collectStalkerSection';
import type { LostTitle } from './findMovedTitles';
import { SharedItems } from './SharedItems';
import { type Destination, SECTION_STORES } from './sectionStores';
import type { StalkerCategory } from './stalkerCategories';

export interface SectionToStage extends Destination {
  name: LibrarySection;
  /** In the order of the portal. */
  categories: readonly StalkerCategory[];
  /** What the library has of the section. */
  published: readonly CategoryReading[];
  /** Also what is complete is due. */
  forceUpdate: boolean;
}

/** The items of a category have places between its own number and the next, those that stay from the middle on. */
const PLACES_OF_CATEGORY = 1_000_000_000;

/** One section on its way into the library: it stages what it is handed, and says what of the library stays beside that. */
export class StagedSection {
  readonly name: LibrarySection;
  readonly isFirstLoad: boolean;
  /** The categories that are to be read, in this order. */
  readonly due: readonly StalkerCategory[];
  readonly shared: SharedItems;
  /** In the order of the portal. */
  readonly categories: readonly StalkerCategory[];
  readonly #published: ReadonlyMap<string, CategoryReading>;
  readonly #destination: Destination;

  constructor({ name, categories, published, forceUpdate, ...destination }: SectionToStage) {
    this.name = name;
    this.isFirstLoad = published.length === 0;
    this.categories = categories;
    this.#published = new Map(published.map((reading) => [reading.categoryId, reading]));
    this.#destination = destination;
    this.due = chooseDueCategories(categories, this.noteOf, forceUpdate);
    this.shared = new SharedItems(categories);
  }

  readonly noteOf = ({ id }: StalkerCategory): CategoryNote => this.#published.get(id)?.readCount ?? null;

  /** Comes before the items: the name that comes first stays, and items may give their category that of another. */
  stageCategories(newNoteOf: (category: StalkerCategory) => CategoryNote = () => null): Promise<void> {
    const rows = this.categories.map((category) => ({
      categoryId: category.id,
      name: category.name,
      isAdult: category.isAdult,
      readCount: newNoteOf(category),
    }));
    return this.#destination.session.insertCategoriesBatch(kindOfSection(this.name), rows);
  }

  async take(batch: CollectedBatch): Promise<void> {
    await this.#store(batch);
    if (this.isFirstLoad || this.name === 'live') return;
    const ids = batch.items.map(({ remoteId }) => remoteId);
    this.shared.note(batch, await this.findPublished(ids));
  }

  /** Those of the items that the library has, with their categories. */
  async findPublished(
    ids: readonly string[],
    sections: readonly LibrarySection[] = [this.name],
  ): Promise<ReadonlyMap<string, string | undefined>> {
    const { id } = this.#destination.profile;
    const found = await Promise.all(sections.map((section) => SECTION_STORES[section].find(id, ids)));
    return new Map(found.flat().map(({ id, categoryId }) => [id, categoryId]));
  }

  /** What the library has of these sections in categories that have come whole without it. */
  async findLost(
    sections: readonly LibrarySection[],
    readings: CollectedSection['readings'],
  ): Promise<LostTitle[]> {
    const kept = this.#keptBeside(readings);
    // Where all has come there is no other place for it.
    if (kept.length === 0 || this.categories[0]?.wildcard) return [];
    const { id: providerId } = this.#destination.profile;
    const lost: LostTitle[] = [];
    for (const { categoryId, readCount } of this.#published.values()) {
      const isNew = readCount === null && this.categories.some(({ id }) => id === categoryId);
      if (isNew || kept.some((category) => category.categoryId === categoryId)) continue;
      for (const section of sections) {
        const items = await this.listPublished(section, categoryId);
        const ids = items.map(({ id }) => id).filter((id) => !this.shared.hasTaken(id));
        // The one that listed it may be another than its own.
        const titles = (await SECTION_STORES[section].find(providerId, ids)).filter(
          ({ group }) => !kept.some(({ formerName }) => formerName === group),
        );
        lost.push(...titles.map(({ id, name }) => ({ section, id, name, categoryId })));
      }
    }
    return lost;
  }

  /** In the order of the library. */
  listPublished(section: LibrarySection, categoryId: string): Promise<{ id: string; name: string }[]> {
    return listCategoryItems(this.#destination.profile.id, kindOfSection(section), categoryId);
  }

  /** After the last item. */
  async finish({ readings, failure, moved = [], left = [] }: CollectedSection): Promise<KeptItems> {
    const unread = this.due.filter(({ id }) => !readings.has(id));
    await this.stageCategories((category) => {
      const note = this.noteOf(category);
      const reading = readings.get(category.id);
      const next = reading?.count ?? (unread.includes(category) ? noteDueAgain(note) : note);
      // One that has come whole without a title of its own will announce it the next time.
      const come = reading?.isWhole ? [] : moved.filter((title) => title.category.id === category.id);
      return noteMore(next, come.length + left.filter(({ categoryId }) => categoryId === category.id).length);
    });
    const kept = this.#keptBeside(readings);
    for (const batch of this.shared.batches)
      if (kept.some(({ categoryId }) => categoryId === batch.category.id)) await this.#store(batch);
    for (const { section, item, category } of moved) {
      if (section !== this.name) continue;
      await this.#store({ items: [item], category, place: await this.#findPlace(item.remoteId, category) });
    }
    await SECTION_STORES[this.name].keep(
      this.#destination,
      left.filter(({ section }) => section === this.name).map(({ id }) => id),
      ({ categoryId, providerOrder = 0 }) => this.#placeOfKept(categoryId) + providerOrder,
    );
    return {
      categories: kept,
      missing: unread.length > 0 ? (failure?.message ?? 'some categories are still to be read') : undefined,
    };
  }

  /** Where an item belongs among those that stay in its category: the later it came to the portal, the higher its id. */
  async #findPlace(id: string, category: StalkerCategory): Promise<number> {
    const items = await this.listPublished(this.name, category.id);
    const later = items.filter((other) => Number(other.id) > Number(id)).length;
    const neighbours = items.slice(Math.min(later, items.length - 1)).slice(0, 1);
    const [neighbour] = await SECTION_STORES[this.name].find(
      this.#destination.profile.id,
      neighbours.map((other) => other.id),
    );
    return PLACES_OF_CATEGORY / 2 + (neighbour?.providerOrder ?? 0);
  }

  /** The categories of which not all has come: what the library has of them stays. */
  #keptBeside(readings: CollectedSection['readings']): KeptCategory[] {
    return this.categories
      .filter(({ id }) => !readings.get(id)?.isWhole)
      .map(({ id, name }) => ({
        categoryId: id,
        name,
        formerName: this.#published.get(id)?.name ?? name,
        firstOrder: this.#placeOfKept(id),
      }));
  }

  /** What the portal no longer lists comes last. */
  #placeOf(categoryId: string | undefined): number {
    const index = this.categories.findIndex(({ id }) => id === categoryId);
    return (index < 0 ? this.categories.length : index) * PLACES_OF_CATEGORY;
  }

  #placeOfKept(categoryId: string | undefined): number {
    return this.#placeOf(categoryId) + PLACES_OF_CATEGORY / 2;
  }

  #store(batch: CollectedBatch): Promise<unknown> {
    return SECTION_STORES[this.name].store(this.#destination, batch, this.#placeOf(batch.category.id));
  }
}
