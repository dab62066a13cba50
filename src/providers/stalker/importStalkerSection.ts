import type { ProviderProfile } from '../../core/providerProfile';
import { getMoviesByIds, getSeriesByIds, listCategoryReadings } from '../../library/catalogue/catalogueReads';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import type { KeptItems } from '../../library/catalogue/keepPublishedItems';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection, ProviderPlaybackLocator } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { isJsonObject } from '../jsonObject';
import { askTwice } from './catalogueRequests';
import { type CategoryNote, chooseDueCategories, noteDueAgain, readCountOf } from './categoryNotes';
import { type CollectedItem, collectStalkerSection } from './collectStalkerSection';
import type { StalkerClient } from './createStalkerClient';
import { type CollectedBatch, type FilmLists, tellOfSeries } from './filmLists';
import { type MapStalkerItem, mapStalkerChannel, mapStalkerMovie, mapStalkerSeries } from './mapStalkerItems';
import { rememberStalkerPlaybackCommand } from './playbackCommands';
import { SharedItems } from './SharedItems';
import { StalkerCatalogError } from './StalkerCatalogError';
import {
  chooseStalkerCategories,
  isOne,
  normalizeStalkerCategories,
  type StalkerCategory,
} from './stalkerCategories';

interface Destination {
  session: ProviderLibraryImportSession;
  profile: ProviderProfile;
  client: StalkerClient;
}

type StoreItems = (
  destination: Destination,
  items: readonly CollectedItem[],
  category: StalkerCategory,
  firstOrder: number,
) => Promise<unknown>;

/** The library keeps no commands: those of the load are remembered for as long as the app runs. */
function storeAs<T extends { playbackLocator?: ProviderPlaybackLocator }>(
  map: MapStalkerItem<T>,
  insert: (session: ProviderLibraryImportSession, rows: T[]) => Promise<unknown>,
): StoreItems {
  return ({ session, profile, client }, items, category, firstOrder) => {
    const endpoint = client.getSession()?.endpoint;
    const rows = items.map((item, index) =>
      map(item, { category, providerOrder: firstOrder + index, endpoint }),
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

const isSeries = (item: unknown) => isJsonObject(item) && isOne(item.is_series);

/** The items that the library has, with their categories. */
async function findPublished(
  providerId: string,
  sections: readonly ('vod' | 'series')[],
  ids: readonly string[],
): Promise<ReadonlyMap<string, string | undefined>> {
  const read = { vod: getMoviesByIds, series: getSeriesByIds };
  const found = await Promise.all(sections.map((section) => read[section](providerId, ids)));
  return new Map(found.flat().map(({ id, categoryId }) => [id, categoryId]));
}

/** After so much of a section no further category is begun: the next load goes on from there. */
const MOST_REQUESTS = 512;
/** Whoever waits for the first load waits for television, and for the first films. */
const FIRST_SHARE: Record<LibrarySection, number> = { live: 1, vod: 1 / 4, series: 1 / 4 };

/** The items of a category have places between its own number and the next, those that stay from the middle on. */
const PLACES_OF_CATEGORY = 1_000_000_000;

export interface SectionSource {
  client: StalkerClient;
  profile: ProviderProfile;
  signal?: AbortSignal;
  forceUpdate: boolean;
  /** As the deadline of requests. */
  readUntil: number;
  /** As this load has read them before. */
  filmLists?: FilmLists;
  /** How much of the section has come, as far as one can tell: above 1 for a last category that takes long. */
  onShare(share: number): void;
}

/** Fills the session with what is due of one section, and says what of the library stays beside it. */
export async function importStalkerSection(
  section: LibrarySection,
  session: ProviderLibraryImportSession,
  { client, profile, signal, forceUpdate, readUntil, filmLists, onShare }: SectionSource,
): Promise<{ keeps: KeptItems; failure?: Error; filmLists?: FilmLists }> {
  const kind = kindOfSection(section);
  const ask = <T>(request: () => Promise<T>) => askTwice(request, signal);
  const published = new Map(
    (await listCategoryReadings(profile.id, kind)).map((reading) => [reading.categoryId, reading]),
  );
  const isFirstLoad = published.size === 0;
  const share = isFirstLoad ? FIRST_SHARE[section] : 1;
  const begunAt = clock.monotonicNow();
  const earlierRequests = client.getRequestCount();
  /** Of the time and of the requests that this load has for the section. */
  const getShareSpent = () =>
    Math.max(
      (clock.monotonicNow() - begunAt) / (client.overallTimeoutMs * share),
      (client.getRequestCount() - earlierRequests) / (MOST_REQUESTS * share),
    );
  const ownList = await ask(() => client.getCategories(section, signal));
  // Some portals know no series: theirs stand among the films.
  const listedAs = ownList ? section : 'vod';
  const list = ownList ?? filmLists?.list ?? (await ask(() => client.getCategories('vod', signal)));
  let isMixed: boolean | undefined = ownList ? undefined : true;
  const categories = chooseStalkerCategories(normalizeStalkerCategories(list));
  const noteOf = ({ id }: StalkerCategory) => published.get(id)?.readCount ?? null;
  const stageCategories = (newNoteOf: (category: StalkerCategory) => CategoryNote) =>
    session.insertCategoriesBatch(
      kind,
      categories.map((category) => ({
        categoryId: category.id,
        name: category.name,
        isAdult: category.isAdult,
        readCount: newNoteOf(category),
      })),
    );
  // The name that comes first stays, and items may give their category that of another.
  await stageCategories(() => null);

  const places = new Map(categories.map(({ id }, index) => [id, index * PLACES_OF_CATEGORY]));
  const placeOf = ({ id }: StalkerCategory) => places.get(id)!;
  const due = chooseDueCategories(categories, noteOf, forceUpdate);
  const series: CollectedBatch[] = [];
  const shared = new SharedItems(categories);
  const store = ({ items, category, place }: CollectedBatch) =>
    STORES[section]({ session, profile, client }, items, category, placeOf(category) + place);

  async function take(batch: CollectedBatch): Promise<void> {
    await store(batch);
    if (isFirstLoad || section === 'live' || batch.category.isAdult) return;
    const ids = batch.items.map(({ remoteId }) => remoteId);
    shared.note(batch, await findPublished(profile.id, [section], ids));
  }

  const isRead = !ownList && filmLists && tellOfSeries(filmLists, due, noteOf);
  for (const batch of isRead ? filmLists.series : []) await take(batch);
  const collected = isRead
    ? filmLists.collected
    : await collectStalkerSection({
        categories: due,
        maxPages: client.maxPages,
        mayBegin: () => getShareSpent() < 1,
        isFirstLoad,
        shouldContinue: () => !signal?.aborted,
        async loadPage(categoryId, number) {
          const page = await ask(() =>
            client.getOrderedList(listedAs, categoryId, number, signal, readUntil),
          );
          if (!isFirstLoad) shared.look(page.items, categoryId);
          if (section === 'vod' && page.items.some(isSeries))
            isMixed ??= !(await ask(() => client.getCategories('series', signal)));
          return page;
        },
        async onItems(items, category, place) {
          onShare(Math.max(due.indexOf(category) / due.length, getShareSpent()));
          const isOwn = (item: CollectedItem) => !isMixed || isSeries(item) === (section === 'series');
          await take({ items: items.filter(isOwn), category, place });
          if (section === 'vod')
            series.push({ items: items.filter((item) => !isOwn(item)), category, place });
        },
        placeOf,
        readCountOf: (category) => readCountOf(noteOf(category)),
        findKnown:
          section === 'live'
            ? undefined
            : (ids) => findPublished(profile.id, isMixed ? ['vod', 'series'] : [section], ids),
      });
  const { readings, failure } = collected;
  if (signal?.aborted) throw new StalkerCatalogError('cancelled', 'Stalker import cancelled');
  if (failure && readings.size === 0) throw failure;

  const left = due.filter(({ id }) => !readings.has(id));
  await stageCategories((category) => {
    const note = noteOf(category);
    return readings.get(category.id)?.count ?? (left.includes(category) ? noteDueAgain(note) : note);
  });
  const kept = categories.filter(({ id }) => !readings.get(id)?.isWhole);
  for (const batch of shared.batches) if (kept.includes(batch.category)) await store(batch);
  return {
    failure,
    filmLists:
      section === 'vod'
        ? { list, notes: new Map(due.map((category) => [category.id, noteOf(category)])), collected, series }
        : undefined,
    keeps: {
      categories: kept.map((category) => ({
        categoryId: category.id,
        name: category.name,
        formerName: published.get(category.id)?.name ?? category.name,
        firstOrder: placeOf(category) + PLACES_OF_CATEGORY / 2,
      })),
      missing: left.length > 0 ? (failure?.message ?? 'some categories are still to be read') : undefined,
    },
  };
}
