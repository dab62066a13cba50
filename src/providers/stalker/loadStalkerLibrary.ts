import type { TranslationKey } from '../../core/i18n/resources';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection, ProviderPlaybackLocator } from '../../library/libraryTypes';
import { CatalogueImport } from '../CatalogueImport';
import type { LibraryLoadProgress, LibraryLoadResult } from '../libraryLoadTypes';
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
}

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
  },
  series: {
    detailKey: 'libraryLoad.section.series',
    startProgress: 0.4,
    endProgress: 0.52,
    store: storeAs(mapStalkerSeries, (session, rows) => session.insertSeriesBatch(rows)),
  },
};

/** Fills the session with one section of the portal. */
async function importSection(
  section: LibrarySection,
  client: StalkerClient,
  profile: ProviderProfile,
  session: ProviderLibraryImportSession,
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
      await SECTIONS[section].store(session, profile, items, category, firstOrder);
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
  const catalogue = new CatalogueImport(SECTION_ORDER, {
    profileId: profile.id,
    sourceType: 'stalker',
    sourceGeneration,
    signal,
    shouldPersist,
  });
  const stored = !forceUpdate && (await catalogue.skipCompleteSections());
  if (stored) return { ...stored, sectionErrors: {} };

  const client = options.clientFactory?.(profile, signal) ?? createProfileClient(profile);
  onProgress?.({ progress: 0.04, stepProgress: 0, detailKey: 'stalker.authenticating' });
  try {
    await client.connect(signal);
  } catch (error) {
    if (!(error instanceof Error) || isStalkerAuthError(error) || signal?.aborted) throw error;
    return { ...(await catalogue.cachedFailureResult(error)), loadedFromCache: false };
  }
  onProgress?.({ progress: 0.07, stepProgress: 1, detailKey: 'stalker.authenticating' });

  let importedToDatabase = false;
  for (const name of catalogue.due) {
    const { detailKey, startProgress, endProgress } = SECTIONS[name];
    onProgress?.({ progress: startProgress, stepProgress: 0, detailKey });
    const section = await catalogue.beginSection(name);
    await section.stage((session) => importSection(name, client, profile, session, signal));
    if (await section.publish()) {
      importedToDatabase = true;
      onProgress?.({ progress: endProgress, stepProgress: 1, detailKey });
    }
    if (isStalkerAuthError(section.failure)) throw section.failure;
  }
  const { sectionErrors } = catalogue;
  return { ...(await catalogue.describeLoaded()), importedToDatabase, loadedFromCache: false, sectionErrors };
}
