import type { TranslationKey } from '../../core/i18n/resources';
import type { ProviderProfile } from '../../core/providerProfile';
import { getMoviesByIds, getSeriesByIds, listCategoryReadings } from '../../library/catalogue/catalogueReads';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import type { KeptItems } from '../../library/catalogue/keepPublishedItems';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection, ProviderPlaybackLocator } from '../../library/libraryTypes';
import { CatalogueImport } from '../CatalogueImport';
import type { LibraryLoadProgress, LibraryLoadResult } from '../libraryLoadTypes';
import { requiresLocalProviderCredentials } from '../profileCredentials';
import { askTwice } from './catalogueRequests';
import { type CategoryNote, chooseDueCategories, noteDueAgain, readCountOf } from './categoryNotes';
import { type CollectedItem, collectStalkerSection } from './collectStalkerSection';
import type { StalkerClient } from './createStalkerClient';
import { type MapStalkerItem, mapStalkerChannel, mapStalkerMovie, mapStalkerSeries } from './mapStalkerItems';
import { rememberStalkerPlaybackCommand } from './playbackCommands';
import { createProfileClient, requireStalkerIdentity, type StalkerClientFactory } from './profileClient';
import { StalkerCatalogError } from './StalkerCatalogError';
import { isStalkerAuthError } from './StalkerProviderError';
import {
  chooseStalkerCategories,
  normalizeStalkerCategories,
  type StalkerCategory,
} from './stalkerCategories';

export interface StalkerLoadOptions {
  /** Also loads sections that are complete. */
  forceUpdate?: boolean;
  /** May this load still write and publish? */
  shouldPersist?(): boolean;
  signal?: AbortSignal;
  onProgress?(progress: LibraryLoadProgress): void;
  sourceGeneration?: string;
  clientFactory?(...args: Parameters<StalkerClientFactory>): StalkerClient | undefined;
}

type StoreItems = (
  session: ProviderLibraryImportSession,
  profile: ProviderProfile,
  items: readonly CollectedItem[],
  category: StalkerCategory,
  firstOrder: number,
) => Promise<unknown>;

/** The library keeps no commands: those of the load are remembered for as long as the app runs. */
function storeAs<T extends { playbackLocator?: ProviderPlaybackLocator }>(
  map: MapStalkerItem<T>,
  insert: (session: ProviderLibraryImportSession, rows: T[]) => Promise<unknown>,
): StoreItems {
  return (session, profile, items, category, firstOrder) => {
    const rows = items.map((item, index) => map(item, category, firstOrder + index));
    for (const { playbackLocator } of rows) {
      if (playbackLocator) rememberStalkerPlaybackCommand(profile, playbackLocator);
    }
    return insert(session, rows);
  };
}

interface SectionPlan {
  detailKey: TranslationKey;
  startProgress: number;
  endProgress: number;
  store: StoreItems;
  /** Where only what is new has to be read. Portals exchange channels in their place. */
  findKnown?(providerId: string, ids: readonly string[]): Promise<ReadonlySet<string>>;
}

const idsOf = (items: readonly { id: string }[]) => new Set(items.map(({ id }) => id));

const SECTION_ORDER: readonly LibrarySection[] = ['live', 'vod', 'series'];

const SECTIONS: Record<LibrarySection, SectionPlan> = {
  live: {
    detailKey: 'libraryLoad.section.live',
    startProgress: 0.1,
    endProgress: 0.22,
    store: storeAs(mapStalkerChannel, (session, rows) => session.insertChannelsBatch(rows)),
  },
  vod: {
    detailKey: 'libraryLoad.section.movies',
    startProgress: 0.25,
    endProgress: 0.37,
    store: storeAs(mapStalkerMovie, (session, rows) => session.insertMoviesBatch(rows)),
    findKnown: async (providerId, ids) => idsOf(await getMoviesByIds(providerId, ids)),
  },
  series: {
    detailKey: 'libraryLoad.section.series',
    startProgress: 0.4,
    endProgress: 0.52,
    store: storeAs(mapStalkerSeries, (session, rows) => session.insertSeriesBatch(rows)),
    findKnown: async (providerId, ids) => idsOf(await getSeriesByIds(providerId, ids)),
  },
};

/** After so much of a section no further category is begun: the next load goes on from there. */
const MOST_REQUESTS = 512;
/** Whoever waits for the first load waits for television, and for the first films. */
const FIRST_SHARE: Record<LibrarySection, number> = { live: 1, vod: 1 / 4, series: 1 / 4 };
/** The whole load is given up after an hour, and what has come by then must still be published. */
const LONGEST_READING_MS = 3_300_000;

/** The items of a category have places between its own number and the next, those that stay from the middle on. */
const PLACES_OF_CATEGORY = 1_000_000_000;

interface SectionSource {
  client: StalkerClient;
  profile: ProviderProfile;
  signal?: AbortSignal;
  forceUpdate: boolean;
  /** Milliseconds since the epoch. */
  readUntil: number;
}

/** Fills the session with what is due of one section, and says what of the library stays beside it. */
async function importSection(
  section: LibrarySection,
  session: ProviderLibraryImportSession,
  { client, profile, signal, forceUpdate, readUntil }: SectionSource,
): Promise<{ keeps: KeptItems; failure?: Error }> {
  const kind = kindOfSection(section);
  const ask = <T>(request: () => Promise<T>) => askTwice(request, signal);
  const published = new Map(
    (await listCategoryReadings(profile.id, kind)).map((reading) => [reading.categoryId, reading]),
  );
  const isFirstLoad = published.size === 0;
  const share = isFirstLoad ? FIRST_SHARE[section] : 1;
  const beginUntil = Date.now() + client.overallTimeoutMs * share;
  const mostRequests = client.getRequestCount() + MOST_REQUESTS * share;
  const list = await ask(() => client.getCategories(section, signal));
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

  const placeOf = new Map(categories.map(({ id }, index) => [id, index * PLACES_OF_CATEGORY]));
  const due = chooseDueCategories(categories, noteOf, forceUpdate);
  const { readings, failure } = await collectStalkerSection({
    categories: due,
    maxPages: client.maxPages,
    mayBegin: () => Date.now() < beginUntil && client.getRequestCount() < mostRequests,
    isFirstLoad,
    shouldContinue: () => !signal?.aborted,
    loadPage: (categoryId, page) =>
      ask(() => client.getOrderedList(section, categoryId, page, signal, readUntil)),
    onItems: (items, category, place) =>
      SECTIONS[section].store(session, profile, items, category, placeOf.get(category.id)! + place),
    readCountOf: (category) => readCountOf(noteOf(category)),
    findKnown: SECTIONS[section].findKnown?.bind(null, profile.id),
  });
  if (signal?.aborted) throw new StalkerCatalogError('cancelled', 'Stalker import cancelled');
  if (failure && readings.size === 0) throw failure;

  const left = due.filter(({ id }) => !readings.has(id));
  await stageCategories((category) => {
    const note = noteOf(category);
    return readings.get(category.id)?.count ?? (left.includes(category) ? noteDueAgain(note) : note);
  });
  const kept = categories.filter(({ id }) => !readings.get(id)?.isWhole);
  return {
    failure,
    keeps: {
      categories: kept.map(({ id, name }) => ({
        categoryId: id,
        name,
        formerName: published.get(id)?.name ?? name,
        firstOrder: placeOf.get(id)! + PLACES_OF_CATEGORY / 2,
      })),
      missing: left.length > 0 ? (failure?.message ?? 'some categories are still to be read') : undefined,
    },
  };
}

/**
 * Brings the library of a Stalker profile up to date, section by section: one that fails keeps what was stored and is
 * tried again by the next load. Only a refused device ends the whole load.
 */
export async function loadStalkerLibrary(
  profile: ProviderProfile,
  options: StalkerLoadOptions = {},
): Promise<LibraryLoadResult | null> {
  const { forceUpdate = false, shouldPersist = () => true, signal, onProgress, sourceGeneration } = options;
  if (profile.type !== 'stalker') return null;
  if (requiresLocalProviderCredentials(profile)) throw new Error('stalker credentials required');
  requireStalkerIdentity(profile);
  const catalogue = new CatalogueImport(SECTION_ORDER, {
    profileId: profile.id,
    sourceType: 'stalker',
    sourceGeneration,
    signal,
    shouldPersist,
  });
  const stored = !forceUpdate && (await catalogue.skipCompleteSections());
  if (stored) return { ...stored, sectionErrors: {} };

  const client =
    options.clientFactory?.(profile, signal) ??
    createProfileClient(profile, { maxRequests: Number.POSITIVE_INFINITY });
  onProgress?.({ progress: 0.04, stepProgress: 0, detailKey: 'stalker.authenticating' });
  try {
    await askTwice(() => client.connect(signal), signal);
  } catch (error) {
    if (!(error instanceof Error) || isStalkerAuthError(error) || signal?.aborted) throw error;
    return { ...(await catalogue.cachedFailureResult(error)), loadedFromCache: false };
  }
  onProgress?.({ progress: 0.07, stepProgress: 1, detailKey: 'stalker.authenticating' });

  const source = { client, profile, signal, forceUpdate, readUntil: Date.now() + LONGEST_READING_MS };
  let importedToDatabase = false;
  for (const name of catalogue.due) {
    const { detailKey, startProgress, endProgress } = SECTIONS[name];
    onProgress?.({ progress: startProgress, stepProgress: 0, detailKey });
    const section = await catalogue.beginSection(name);
    let failure: Error | undefined;
    const isPublished = await section.publish(async (session) => {
      const imported = await importSection(name, session, source);
      ({ failure } = imported);
      return { keeps: imported.keeps };
    });
    section.failure ??= failure;
    if (isPublished) {
      importedToDatabase = true;
      onProgress?.({ progress: endProgress, stepProgress: 1, detailKey });
    }
    if (isStalkerAuthError(section.failure)) throw section.failure;
  }
  const { sectionErrors } = catalogue;
  return { ...(await catalogue.describeLoaded()), importedToDatabase, loadedFromCache: false, sectionErrors };
}
