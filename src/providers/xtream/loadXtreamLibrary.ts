import type { FetchWithProxyOptions } from '../../core/http/fetchWithProxy';
import type { TranslationKey } from '../../core/i18n/resources';
import { translationService } from '../../core/i18n/translationService';
import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import {
  beginProviderLibraryImport,
  getProviderLibraryCounts,
  getProviderLibrarySectionCompletion,
} from '../../library/catalogue/providerLibrary';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibraryKind, LibrarySection } from '../../library/libraryTypes';
import { failureText } from '../failureText';
import {
  getProviderInfoCountsFromCounts,
  type LibraryLoadCounts,
  type LibraryLoadProgress,
  type LibraryLoadResult,
} from '../libraryLoadTypes';
import { requiresLocalProviderCredentials } from '../profileCredentials';
import { fetchXtreamArrayBatched } from './fetchXtreamArrayBatched';
import { mapXtreamChannel, mapXtreamMovie, mapXtreamSeries } from './mapXtreamItems';
import {
  buildXtreamCategoryMap,
  fetchXtreamCategories,
  type XtreamCategoryFetchResult,
} from './xtreamCategories';
import { createXtreamProgressEmitter } from './xtreamProgress';
import { buildXtreamAuthUrl, cleanServerUrl, fetchXtreamAuth, type XtreamAuthResult } from './xtreamSignIn';

export interface XtreamLoadOptions {
  profile: ProviderProfile;
  /** Loads every section, and asks the server for fresh lists. */
  forceUpdate?: boolean;
  onProgress?(progress: LibraryLoadProgress): void;
  /** Sections that are complete may be left as they are. */
  shouldReadCache?: boolean;
  /** Asked for each section once its list is there; false means that it must not be published. */
  shouldWriteCache?(): boolean;
  sourceGeneration?: string;
  signal?: AbortSignal;
}

type ImportSession = Awaited<ReturnType<typeof beginProviderLibraryImport>>;
type Completion = Record<LibraryKind, boolean>;

interface SectionPlan {
  action: string;
  labelKey: TranslationKey;
  baseProgress: number;
  progressSpan: number;
  count: keyof LibraryLoadCounts;
}

export const XTREAM_SECTION_ORDER: readonly LibrarySection[] = ['live', 'vod', 'series'];

const SECTIONS: Record<LibrarySection, SectionPlan> = {
  live: {
    action: 'get_live_streams',
    labelKey: 'libraryLoad.section.live',
    baseProgress: 0.08,
    progressSpan: 0.12,
    count: 'channels',
  },
  vod: {
    action: 'get_vod_streams',
    labelKey: 'libraryLoad.section.movies',
    baseProgress: 0.2,
    progressSpan: 0.18,
    count: 'movies',
  },
  series: {
    action: 'get_series',
    labelKey: 'libraryLoad.section.series',
    baseProgress: 0.38,
    progressSpan: 0.09,
    count: 'series',
  },
};

const hasItems = ({ channels, movies, series }: LibraryLoadCounts) => channels + movies + series > 0;

/** How each section's records are read and stored. */
function createSectionImports(
  server: { serverUrl: string; login: string; liveExtension: string },
  categories: XtreamCategoryFetchResult,
) {
  const { liveCatData, vodCatData, seriesCatData } = categories;
  // The sections number their categories on their own: a section's own entry goes before a namesake's.
  const mapFor = (own: unknown[]) => buildXtreamCategoryMap(liveCatData, vodCatData, seriesCatData, own);
  const { serverUrl, login, liveExtension } = server;
  const live = {
    categoryMap: mapFor(liveCatData),
    liveExtension,
    liveStreamUrlPrefix: `${serverUrl}/live/${login}/`,
  };
  const vod = {
    categoryMap: mapFor(vodCatData),
    cleanServerUrl: serverUrl,
    movieStreamUrlPrefix: `${serverUrl}/movie/${login}/`,
  };
  const series = { categoryMap: mapFor(seriesCatData), cleanServerUrl: serverUrl };

  type Fetch = Omit<Parameters<typeof fetchXtreamArrayBatched>[0], 'mapItem' | 'onBatch' | 'categoryIds'>;
  return {
    live: (fetch: Fetch, session: ImportSession) =>
      fetchXtreamArrayBatched({
        ...fetch,
        categoryIds: categories.liveCategoryIds,
        mapItem: (raw, index) => mapXtreamChannel(raw, index, live),
        onBatch: (rows) => session.insertChannelsBatch(rows),
      }),
    vod: (fetch: Fetch, session: ImportSession) =>
      fetchXtreamArrayBatched({
        ...fetch,
        categoryIds: categories.vodCategoryIds,
        mapItem: (raw, index) => mapXtreamMovie(raw, index, vod),
        onBatch: (rows) => session.insertMoviesBatch(rows),
      }),
    series: (fetch: Fetch, session: ImportSession) =>
      fetchXtreamArrayBatched({
        ...fetch,
        categoryIds: categories.seriesCategoryIds,
        mapItem: (raw, index) => mapXtreamSeries(raw, index, series),
        onBatch: (rows) => session.insertSeriesBatch(rows),
      }),
  } satisfies Record<LibrarySection, unknown>;
}

/**
 * Brings the library of an Xtream profile up to date, section by section: one that fails keeps what was stored. When
 * the server cannot be reached, the stored library is the answer.
 */
export async function loadXtreamLibrary(options: XtreamLoadOptions): Promise<LibraryLoadResult> {
  const {
    profile,
    forceUpdate = false,
    shouldReadCache = true,
    shouldWriteCache = () => true,
    signal,
  } = options;
  if (requiresLocalProviderCredentials(profile)) {
    throw new Error(translationService.t('providerCredentialsRequired'));
  }

  const storedCounts = () => getProviderLibraryCounts(profile.id);
  let completion: Completion | null = null;
  if (!forceUpdate && shouldReadCache) {
    try {
      completion = await getProviderLibrarySectionCompletion(profile.id);
      if (Object.values(completion).every(Boolean)) {
        const counts = await storedCounts();
        return {
          counts,
          providerInfo: getProviderInfoCountsFromCounts(counts),
          loadedFromCache: true,
          importedToDatabase: true,
        };
      }
    } catch (error) {
      logger.error('Failed to read Xtream cache', error);
      completion = null;
    }
  }
  const due = XTREAM_SECTION_ORDER.filter((section) => !completion?.[kindOfSection(section)]);

  /** The stored library as the answer to a failure, when there is one. */
  async function cachedFailureResult(message: string): Promise<LibraryLoadResult | null> {
    const counts = await storedCounts().catch(() => null);
    const flags = completion ?? (await getProviderLibrarySectionCompletion(profile.id).catch(() => null));
    if (!counts || !flags || (!hasItems(counts) && !Object.values(flags).some(Boolean))) return null;
    return {
      counts,
      providerInfo: getProviderInfoCountsFromCounts(counts),
      loadedFromCache: true,
      importedToDatabase: false,
      sectionErrors: Object.fromEntries(due.map((section) => [section, message])),
    };
  }

  const address = profile.url || profile.serverUrl;
  if (!address) throw new Error('Server URL is missing from profile');
  const baseUrl = buildXtreamAuthUrl(address, profile.username, profile.password);
  const fetchOptions: FetchWithProxyOptions = {
    signal,
    headers: {
      'Content-Type': 'application/json',
      ...(forceUpdate && { 'Cache-Control': 'no-cache', Pragma: 'no-cache' }),
    },
  };

  let account: XtreamAuthResult;
  try {
    account = await fetchXtreamAuth(baseUrl, fetchOptions);
  } catch (error) {
    logger.error('Network error during Xtream auth:', error);
    if (error instanceof Error && error.message === translationService.t('authFailed')) throw error;
    const message = translationService.t('connectionFailed');
    const stored = await cachedFailureResult(message);
    if (stored) return stored;
    throw new Error(message, { cause: error });
  }

  const streamsFailure = (error: unknown) => {
    logger.error('Error fetching Xtream streams', error);
    return new Error(translationService.t('loadStreamsError'), { cause: error });
  };
  let categories: XtreamCategoryFetchResult;
  try {
    categories = await fetchXtreamCategories({ baseUrl, fetchOptions, profileId: profile.id, sections: due });
  } catch (error) {
    const stored = await cachedFailureResult(translationService.t('loadStreamsError'));
    if (stored) return stored;
    throw streamsFailure(error);
  }
  return importSections().catch((error) => {
    throw streamsFailure(error);
  });

  async function importSections(): Promise<LibraryLoadResult> {
    const login = [profile.username ?? '', profile.password ?? ''].map(encodeURIComponent).join('/');
    const imports = createSectionImports(
      { serverUrl: cleanServerUrl(address ?? ''), login, liveExtension: account.liveExtension },
      categories,
    );
    const emitXtreamProgress = createXtreamProgressEmitter(options.onProgress);
    const loaded: LibraryLoadCounts = { channels: 0, movies: 0, series: 0 };
    const sectionErrors: Partial<Record<LibrarySection, string>> = {};
    let published: LibraryLoadCounts | null = null;

    /** Gives the number of records that the session was handed. */
    function fetchSection(section: LibrarySection, session: ImportSession): Promise<number> {
      const { action, labelKey, baseProgress, progressSpan } = SECTIONS[section];
      const progress = { label: translationService.t(labelKey), baseProgress, progressSpan };
      const url = `${baseUrl}&action=${action}`;
      return imports[section](
        { url, label: section, fetchOptions, section: progress, emitXtreamProgress },
        session,
      );
    }

    for (const section of due) {
      const kind = kindOfSection(section);
      const source = { sourceType: 'xtream', section: kind, sourceGeneration: options.sourceGeneration };
      let session: ImportSession | undefined;
      try {
        session = await beginProviderLibraryImport(profile.id, { ...source, updatedAt: Date.now() });
        await session.insertCategoriesBatch(kind, categories.providerCategories[kind]);
        loaded[SECTIONS[section].count] = await fetchSection(section, session);
        if (shouldWriteCache()) published = await session.commit({ ...source, updatedAt: Date.now() });
        else await session.rollback({ status: 'cancelled' });
      } catch (error) {
        const message = failureText(error, 'provider section failed');
        sectionErrors[section] = message;
        // It fails when the library has closed the session itself.
        await session?.rollback({ status: 'failed', error: message }).catch(() => {});
      }
    }

    const stored = await storedCounts();
    const hasErrors = Object.keys(sectionErrors).length > 0;
    if (!published && hasErrors && !hasItems(stored)) throw new Error('No section could be loaded');
    const counts = hasItems(stored) ? stored : (published ?? loaded);
    return {
      counts,
      providerInfo: { ...account.providerInfo, ...getProviderInfoCountsFromCounts(counts) },
      loadedFromCache: false,
      ...(published && { importedToDatabase: true }),
      ...(hasErrors && { sectionErrors }),
    };
  }
}
