import type { TranslationKey } from '../../core/i18n/resources';
import type { ProviderProfile } from '../../core/providerProfile';
import {
  beginProviderLibraryImport,
  getProviderLibraryCounts,
  getProviderLibrarySectionCompletion,
} from '../../library/catalogue/providerLibrary';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection, ProviderPlaybackLocator } from '../../library/libraryTypes';
import { failureText } from '../failureText';
import {
  getProviderInfoCountsFromCounts,
  type LibraryLoadProgress,
  type LibraryLoadResult,
} from '../libraryLoadTypes';
import { requiresLocalProviderCredentials } from '../profileCredentials';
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

type ImportSession = Awaited<ReturnType<typeof beginProviderLibraryImport>>;
type StoreItems = (
  session: ImportSession,
  profile: ProviderProfile,
  items: readonly CollectedItem[],
  category: StalkerCategory,
  firstOrder: number,
) => Promise<unknown>;

/** The library keeps no commands: those of the load are remembered for as long as the app runs. */
function storeAs<T extends { playbackLocator?: ProviderPlaybackLocator }>(
  map: MapStalkerItem<T>,
  insert: (session: ImportSession, rows: T[]) => Promise<unknown>,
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
  section: LibrarySection;
  detailKey: TranslationKey;
  startProgress: number;
  endProgress: number;
  store: StoreItems;
}

const SECTIONS: readonly SectionPlan[] = [
  {
    section: 'live',
    detailKey: 'libraryLoad.section.live',
    startProgress: 0.1,
    endProgress: 0.22,
    store: storeAs(mapStalkerChannel, (session, rows) => session.insertChannelsBatch(rows)),
  },
  {
    section: 'vod',
    detailKey: 'libraryLoad.section.movies',
    startProgress: 0.25,
    endProgress: 0.37,
    store: storeAs(mapStalkerMovie, (session, rows) => session.insertMoviesBatch(rows)),
  },
  {
    section: 'series',
    detailKey: 'libraryLoad.section.series',
    startProgress: 0.4,
    endProgress: 0.52,
    store: storeAs(mapStalkerSeries, (session, rows) => session.insertSeriesBatch(rows)),
  },
];

async function describeStored(
  profile: ProviderProfile,
  outcome: Omit<LibraryLoadResult, 'counts' | 'providerInfo'>,
): Promise<LibraryLoadResult> {
  const counts = await getProviderLibraryCounts(profile.id);
  return { counts, providerInfo: getProviderInfoCountsFromCounts(counts), ...outcome };
}

async function findDueSections(profile: ProviderProfile, forceUpdate: boolean): Promise<SectionPlan[]> {
  if (forceUpdate) return [...SECTIONS];
  const isComplete = await getProviderLibrarySectionCompletion(profile.id);
  return SECTIONS.filter(({ section }) => !isComplete[kindOfSection(section)]);
}

/** Fills the session with one section of the portal. */
async function importSection(
  { section, store }: SectionPlan,
  client: StalkerClient,
  profile: ProviderProfile,
  session: ImportSession,
  signal: AbortSignal | undefined,
): Promise<void> {
  const deadline = Date.now() + client.overallTimeoutMs;
  const categories = normalizeStalkerCategories(await client.getCategories(section, signal, deadline));
  await session.insertCategoriesBatch(
    kindOfSection(section),
    chooseStalkerCategories(categories).map(({ id, name, isAdult }) => ({ categoryId: id, name, isAdult })),
  );
  let providerOrder = 0;
  await collectStalkerSection({
    categories,
    maxPages: client.maxPages,
    shouldContinue: () => !signal?.aborted,
    loadPage: (categoryId, page) => client.getOrderedList(section, categoryId, page, signal, deadline),
    async onItems(items, category) {
      const firstOrder = providerOrder;
      providerOrder += items.length;
      await store(session, profile, items, category, firstOrder);
    },
  });
  if (signal?.aborted) throw new StalkerCatalogError('cancelled', 'Stalker import cancelled');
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
  const due = await findDueSections(profile, forceUpdate);
  if (due.length === 0) {
    return describeStored(profile, { importedToDatabase: true, loadedFromCache: true, sectionErrors: {} });
  }

  const client = options.clientFactory?.(profile, signal) ?? createProfileClient(profile);
  const sectionErrors: NonNullable<LibraryLoadResult['sectionErrors']> = {};
  onProgress?.({ progress: 0.04, stepProgress: 0, detailKey: 'stalker.authenticating' });
  try {
    await client.authenticate(signal);
  } catch (error) {
    if (isStalkerAuthError(error)) throw error;
    for (const { section } of due) {
      sectionErrors[section] = failureText(error, 'stalker authentication failed');
    }
    const stored = await describeStored(profile, {
      importedToDatabase: false,
      loadedFromCache: false,
      sectionErrors,
    });
    const isEmpty = Object.values(stored.counts).every((count) => count === 0);
    if (signal?.aborted || (isEmpty && due.length === SECTIONS.length)) throw error;
    return stored;
  }
  onProgress?.({ progress: 0.07, stepProgress: 1, detailKey: 'stalker.authenticating' });

  let importedToDatabase = false;
  for (const plan of due) {
    const { section, detailKey } = plan;
    onProgress?.({ progress: plan.startProgress, stepProgress: 0, detailKey });
    const source = { sourceType: 'stalker', section: kindOfSection(section), sourceGeneration };
    const session = await beginProviderLibraryImport(profile.id, { ...source, updatedAt: Date.now() });
    try {
      await importSection(plan, client, profile, session, signal);
      if (!shouldPersist()) {
        await session.rollback({ status: 'cancelled' });
        continue;
      }
      await session.commit({ ...source, updatedAt: Date.now() });
      importedToDatabase = true;
      onProgress?.({ progress: plan.endProgress, stepProgress: 1, detailKey });
    } catch (error) {
      const message = failureText(error, 'provider section failed');
      sectionErrors[section] = message;
      // It fails when the library has closed the session itself.
      await session.rollback({ status: 'failed', error: message }).catch(() => {});
      if (isStalkerAuthError(error)) throw error;
    }
  }
  return describeStored(profile, { importedToDatabase, loadedFromCache: false, sectionErrors });
}
