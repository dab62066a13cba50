import type { ProviderProfile } from '../../core/providerProfile';
import {
  type CategoryReading,
  getChannelsByIds,
  getMoviesByIds,
  getSeriesByIds,
} from '../../library/catalogue/catalogueReads';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import type { KeptItems } from '../../library/catalogue/keepPublishedItems';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection, ProviderPlaybackLocator } from '../../library/libraryTypes';
import { type CategoryNote, chooseDueCategories, noteDueAgain } from './categoryNotes';
import type { CollectedBatch, CollectedSection } from './collectStalkerSection';
import type { StalkerClient } from './createStalkerClient';
import { type MapStalkerItem, mapStalkerChannel, mapStalkerMovie, mapStalkerSeries } from './mapStalkerItems';
import { rememberStalkerPlaybackCommand } from './playbackCommands';
import { SharedItems } from './SharedItems';
import type { StalkerCategory } from './stalkerCategories';

interface Destination {
  session: ProviderLibraryImportSession;
  profile: ProviderProfile;
  client: StalkerClient;
}

export interface SectionToStage extends Destination {
  name: LibrarySection;
  /** In the order of the portal. */
  categories: readonly StalkerCategory[];
  /** What the library has of the section. */
  published: readonly CategoryReading[];
  /** Also what is complete is due. */
  forceUpdate: boolean;
}

type StoreItems = (to: Destination, batch: CollectedBatch, firstOrder: number) => Promise<unknown>;

/** The library keeps no commands: those of the load are remembered for as long as the app runs. */
function storeAs<T extends { playbackLocator?: ProviderPlaybackLocator }>(
  map: MapStalkerItem<T>,
  insert: (session: ProviderLibraryImportSession, rows: T[]) => Promise<unknown>,
): StoreItems {
  return ({ session, profile, client }, { items, category, place }, firstOrder) => {
    const endpoint = client.getSession()?.endpoint;
    const rows = items.map((item, index) =>
      map(item, { category, providerOrder: firstOrder + place + index, endpoint }),
    );
    for (const { playbackLocator } of rows) {
      if (playbackLocator) rememberStalkerPlaybackCommand(profile, playbackLocator);
    }
    return insert(session, rows);
  };
}

const STORES: Record<LibrarySection, StoreItems> = {
  live: storeAs(mapStalkerChannel, (session, rows) => session.insertChannelsBatch(rows)),
  vod: storeAs(mapStalkerMovie, (session, rows) => session.insertMoviesBatch(rows)),
  series: storeAs(mapStalkerSeries, (session, rows) => session.insertSeriesBatch(rows)),
};

const PUBLISHED = { live: getChannelsByIds, vod: getMoviesByIds, series: getSeriesByIds };

/** The items of a category have places between its own number and the next, those that stay from the middle on. */
const PLACES_OF_CATEGORY = 1_000_000_000;

/** One section on its way into the library: it stages what it is handed, and says what of the library stays beside that. */
export class StagedSection {
  readonly name: LibrarySection;
  readonly isFirstLoad: boolean;
  /** The categories that are to be read, in this order. */
  readonly due: readonly StalkerCategory[];
  readonly shared: SharedItems;
  readonly #categories: readonly StalkerCategory[];
  readonly #published: ReadonlyMap<string, CategoryReading>;
  readonly #destination: Destination;

  constructor({ name, categories, published, forceUpdate, ...destination }: SectionToStage) {
    this.name = name;
    this.isFirstLoad = published.length === 0;
    this.#categories = categories;
    this.#published = new Map(published.map((reading) => [reading.categoryId, reading]));
    this.#destination = destination;
    this.due = chooseDueCategories(categories, this.noteOf, forceUpdate);
    this.shared = new SharedItems(categories);
  }

  readonly noteOf = ({ id }: StalkerCategory): CategoryNote => this.#published.get(id)?.readCount ?? null;

  /** Comes before the items: the name that comes first stays, and items may give their category that of another. */
  stageCategories(newNoteOf: (category: StalkerCategory) => CategoryNote = () => null): Promise<void> {
    const rows = this.#categories.map((category) => ({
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
    const found = await Promise.all(sections.map((section) => PUBLISHED[section](id, ids)));
    return new Map(found.flat().map(({ id, categoryId }) => [id, categoryId]));
  }

  /** After the last item. */
  async finish({ readings, failure }: CollectedSection): Promise<KeptItems> {
    const left = this.due.filter(({ id }) => !readings.has(id));
    await this.stageCategories((category) => {
      const note = this.noteOf(category);
      return readings.get(category.id)?.count ?? (left.includes(category) ? noteDueAgain(note) : note);
    });
    const kept = this.#categories.filter(({ id }) => !readings.get(id)?.isWhole);
    for (const batch of this.shared.batches) if (kept.includes(batch.category)) await this.#store(batch);
    return {
      categories: kept.map((category) => ({
        categoryId: category.id,
        name: category.name,
        formerName: this.#published.get(category.id)?.name ?? category.name,
        firstOrder: this.#placeOf(category) + PLACES_OF_CATEGORY / 2,
      })),
      missing: left.length > 0 ? (failure?.message ?? 'some categories are still to be read') : undefined,
    };
  }

  #placeOf(category: StalkerCategory): number {
    return this.#categories.indexOf(category) * PLACES_OF_CATEGORY;
  }

  #store(batch: CollectedBatch): Promise<unknown> {
    return STORES[this.name](this.#destination, batch, this.#placeOf(batch.category));
  }
}
