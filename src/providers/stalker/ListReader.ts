import type { LibrarySection } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import { askTwice } from './catalogueRequests';
import { readCountOf } from './categoryNotes';
import { type CollectedBatch, type CollectedSection, collectStalkerSection } from './collectStalkerSection';
import type { StalkerClient } from './createStalkerClient';
import { findMovedTitles } from './findMovedTitles';
import type { StagedSection } from './StagedSection';
import {
  chooseStalkerCategories,
  isOne,
  normalizeStalkerCategories,
  type StalkerCategory,
} from './stalkerCategories';

export interface ListSource {
  client: StalkerClient;
  signal?: AbortSignal;
  /** As the deadline of requests. */
  readUntil: number;
}

/** Those on which the items of a section stand. */
export interface SectionLists {
  kind: LibrarySection;
  /** In the order of the portal. */
  categories: readonly StalkerCategory[];
}

export interface ReadingPace {
  /** Of the time and of the requests that this load has for the section. */
  getShareSpent(): number;
  /** How much of the section has come, as far as one can tell: above 1 for a last category that takes long. */
  onShare(share: number): void;
}

/** What has come of the films, and the series that stood among them. */
interface FilmLists {
  lists: SectionLists;
  section: StagedSection;
  collected: CollectedSection;
  series: readonly CollectedBatch[];
}

const isSeries = (item: unknown) => isJsonObject(item) && isOne(item.is_series);

/** Whether the series are due where the films were, and lack what those lacked. */
function tellOfSeries({ section: films, collected }: FilmLists, { due, noteOf }: StagedSection): boolean {
  const isSame = (category: StalkerCategory) =>
    films.due.includes(category) &&
    (collected.readings.get(category.id)?.isWhole || films.noteOf(category) === noteOf(category));
  return due.length === films.due.length && due.every(isSame);
}

/**
 * Goes through the lists of a portal in the course of one load, and hands each item to the section that it belongs to. Some
 * portals know no series: theirs stand among the films, and wait here for their turn. Nobody has to read the lists twice.
 */
export class ListReader {
  readonly #source: ListSource;
  /** Whether series stand among the films, once that is known. */
  #isMixed: boolean | undefined;
  #films: FilmLists | undefined;
  readonly #categories = new Map<LibrarySection, unknown[] | undefined>();

  constructor(source: ListSource) {
    this.#source = source;
  }

  async findLists(section: LibrarySection): Promise<SectionLists> {
    const own = await this.#getCategories(section);
    if (!own) {
      this.#isMixed = true;
      if (this.#films) return this.#films.lists;
    }
    const list = own ?? (await this.#getCategories('vod'));
    const categories = chooseStalkerCategories(normalizeStalkerCategories(list));
    return { kind: own ? section : 'vod', categories };
  }

  /** Fails when nothing has come. */
  async read(lists: SectionLists, section: StagedSection, pace: ReadingPace): Promise<CollectedSection> {
    const films = this.#films;
    if (films?.lists === lists && tellOfSeries(films, section)) {
      for (const batch of films.series) await section.take(batch);
      return films.collected;
    }
    const series: CollectedBatch[] = [];
    const collected = await this.#readLists(lists.kind, section, pace, async (owner, batch) => {
      if (owner === section.name) await section.take(batch);
      else if (owner === 'series') series.push(batch);
    });
    if (collected.failure && collected.readings.size === 0) throw collected.failure;
    if (section.name === 'vod') this.#films = { lists, section, collected, series };
    return collected;
  }

  /** Goes once through those of one kind that are due. */
  async #readLists(
    kind: LibrarySection,
    section: StagedSection,
    { getShareSpent, onShare }: ReadingPace,
    hand: (owner: LibrarySection, batch: CollectedBatch) => Promise<void>,
  ): Promise<CollectedSection> {
    const { client, signal, readUntil } = this.#source;
    const { due, shared, isFirstLoad } = section;
    const collected = await collectStalkerSection({
      categories: due,
      shared,
      isFirstLoad,
      maxPages: client.maxPages,
      mayBegin: () => getShareSpent() < 1,
      shouldContinue: () => !signal?.aborted,
      loadPage: async (categoryId, number) => {
        const page = await this.#ask(() =>
          client.getOrderedList(kind, categoryId, number, signal, readUntil),
        );
        shared.look(page.items, categoryId);
        if (kind === 'vod' && page.items.some(isSeries))
          this.#isMixed ??= !(await this.#getCategories('series'));
        return page;
      },
      onItems: async (items, category, place) => {
        onShare(Math.max(due.indexOf(category) / due.length, getShareSpent()));
        const owners = this.#findOwners(kind);
        for (const owner of owners) {
          const own = items.filter((item) => owners.length === 1 || isSeries(item) === (owner === 'series'));
          await hand(owner, { items: own, category, place });
        }
      },
      readCountOf: (category) => readCountOf(section.noteOf(category)),
      // Channels are read whole: portals exchange them in their place.
      findKnown: kind === 'live' ? undefined : (ids) => section.findPublished(ids, this.#findOwners(kind)),
    });
    return kind === 'live' || isFirstLoad ? collected : this.#followMoved(kind, section, collected);
  }

  /** Looks for titles of the library that no list has had, though only the new ones were read of some. */
  async #followMoved(
    kind: LibrarySection,
    section: StagedSection,
    collected: CollectedSection,
  ): Promise<CollectedSection> {
    const { client, signal, readUntil } = this.#source;
    const { readings } = collected;
    const [answered] = readings.keys();
    if (answered === undefined) return collected;
    const lost = await section.findLost(kind === 'vod' ? ['vod', 'series'] : [kind], readings);
    // Among few new films there may have been no series.
    if (kind === 'vod' && this.#isMixed === undefined && lost.some((title) => title.section === 'series'))
      this.#isMixed = await this.#getCategories('series').then(
        (own) => !own,
        () => undefined,
      );
    const owners = this.#findOwners(kind);
    const ask = (categoryId: string, page: number, search?: string) =>
      this.#ask(() => client.getOrderedList(kind, categoryId, page, signal, readUntil, search));
    const categories = section.categories.filter(({ id }) => !readings.get(id)?.isRefused);
    const found = await findMovedTitles(
      lost.filter((title) => owners.includes(title.section)),
      {
        categories,
        unread: categories.filter(({ id }) => !readings.get(id)?.isWhole),
        search: (text, categoryId, page) => ask(categoryId, page, text),
        namesIn: ({ id }) => section.listPublished(owners[0]!, id),
        isThere: () =>
          ask(answered, 1).then(
            () => true,
            () => false,
          ),
      },
    );
    return { ...collected, ...found };
  }

  /** The sections whose items stand on the lists of a kind. */
  #findOwners(kind: LibrarySection): LibrarySection[] {
    return kind === 'vod' && this.#isMixed ? ['vod', 'series'] : [kind];
  }

  /** Nothing for series where the portal keeps them among its films. */
  async #getCategories(section: LibrarySection): Promise<unknown[] | undefined> {
    const { client, signal } = this.#source;
    if (!this.#categories.has(section))
      this.#categories.set(section, await this.#ask(() => client.getCategories(section, signal)));
    return this.#categories.get(section);
  }

  #ask<T>(request: () => Promise<T>): Promise<T> {
    return askTwice(request, this.#source.signal);
  }
}
