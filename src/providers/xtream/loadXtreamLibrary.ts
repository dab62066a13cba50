import type { FetchWithProxyOptions } from '../../core/http/fetchWithProxy';
import type { TranslationKey } from '../../core/i18n/resources';
import { translationService } from '../../core/i18n/translationService';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection } from '../../library/libraryTypes';
import { CatalogueImport, hasLibraryItems, withCounts } from '../CatalogueImport';
import type { LibraryLoadCounts, LibraryLoadProgress, LibraryLoadResult } from '../libraryLoadTypes';
import { hasLoadErrorCode, ProviderLoadError } from '../ProviderLoadError';
import { requiresLocalProviderCredentials } from '../profileCredentials';
import { fetchXtreamArrayBatched } from './fetchXtreamArrayBatched';
import { ListSizeProbe } from './ListSizeProbe';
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

/** How each section's records are read and stored. */
function createSectionImports(
  server: { serverUrl: string; login: string } & Pick<XtreamAuthResult, 'liveExtension' | 'timeZone'>,
  categories: XtreamCategoryFetchResult,
) {
  const { serverUrl, login, liveExtension, timeZone } = server;
  const live = {
    // The sections number their categories on their own: the same number means another one in each.
    categoryMap: buildXtreamCategoryMap(categories.liveCatData),
    liveExtension,
    timeZone,
    liveStreamUrlPrefix: `${serverUrl}/live/${login}/`,
  };
  const vod = {
    categoryMap: buildXtreamCategoryMap(categories.vodCatData),
    cleanServerUrl: serverUrl,
    movieStreamUrlPrefix: `${serverUrl}/movie/${login}/`,
  };
  const series = {
    categoryMap: buildXtreamCategoryMap(categories.seriesCatData),
    cleanServerUrl: serverUrl,
  };

  type Fetch = Omit<Parameters<typeof fetchXtreamArrayBatched>[0], 'mapItem' | 'onBatch' | 'categoryIds'>;
  return {
    live: (fetch: Fetch, session: ProviderLibraryImportSession) =>
      fetchXtreamArrayBatched({
        ...fetch,
        categoryIds: categories.liveCategoryIds,
        mapItem: (raw, index) => mapXtreamChannel(raw, index, live),
        onBatch: (rows) => session.insertChannelsBatch(rows),
      }),
    vod: (fetch: Fetch, session: ProviderLibraryImportSession) =>
      fetchXtreamArrayBatched({
        ...fetch,
        categoryIds: categories.vodCategoryIds,
        mapItem: (raw, index) => mapXtreamMovie(raw, index, vod),
        onBatch: (rows) => session.insertMoviesBatch(rows),
      }),
    series: (fetch: Fetch, session: ProviderLibraryImportSession) =>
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
  const { profile, forceUpdate = false, shouldReadCache = true, signal, sourceGeneration } = options;
  if (requiresLocalProviderCredentials(profile)) {
    throw new Error(translationService.t('providerCredentialsRequired'));
  }
  const catalogue = new CatalogueImport(XTREAM_SECTION_ORDER, {
    profileId: profile.id,
    sourceType: 'xtream',
    sourceGeneration,
    signal,
    shouldPersist: options.shouldWriteCache ?? (() => true),
  });
  const stored = !forceUpdate && shouldReadCache && (await catalogue.skipCompleteSections());
  if (stored) return stored;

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
    catalogue.logFailure('Network error during Xtream auth:', error);
    if (hasLoadErrorCode(error, 'authFailed')) throw error;
    const isUnknown = hasLoadErrorCode(error, 'accountRefused');
    const code = isUnknown ? 'accountRefused' : 'connectionFailed';
    return catalogue.cachedFailureResult(new ProviderLoadError(code, error));
  }
  const categories = await fetchXtreamCategories({
    baseUrl,
    fetchOptions,
    profileId: profile.id,
    sections: catalogue.due,
  });
  return importSections().catch((error) => {
    catalogue.logFailure('Error fetching Xtream streams', error);
    throw new ProviderLoadError('loadStreamsError', error);
  });

  async function importSections(): Promise<LibraryLoadResult> {
    const login = [profile.username ?? '', profile.password ?? ''].map(encodeURIComponent).join('/');
    const imports = createSectionImports(
      { ...account, serverUrl: cleanServerUrl(address ?? ''), login },
      categories,
    );
    const emitXtreamProgress = createXtreamProgressEmitter(options.onProgress);
    const sizeProbe = new ListSizeProbe();
    const loaded: LibraryLoadCounts = { channels: 0, movies: 0, series: 0 };
    let importedToDatabase = false;

    /** Gives the number of records that the session was handed. */
    function fetchSection(name: LibrarySection, session: ProviderLibraryImportSession): Promise<number> {
      const { action, labelKey, baseProgress, progressSpan } = SECTIONS[name];
      const section = { label: translationService.t(labelKey), baseProgress, progressSpan };
      const url = `${baseUrl}&action=${action}`;
      return imports[name](
        { url, label: name, fetchOptions, sizeProbe, section, emitXtreamProgress },
        session,
      );
    }

    for (const name of catalogue.due) {
      const section = await catalogue.beginSection(name);
      await section.stage(async (session) => {
        const kind = kindOfSection(name);
        const failure = categories.failures[name];
        if (failure) throw failure;
        await session.insertCategoriesBatch(kind, categories.providerCategories[kind]);
        loaded[SECTIONS[name].count] = await fetchSection(name, session);
      });
      if (await section.publish()) importedToDatabase = true;
    }

    const inLibrary = await catalogue.describeLoaded();
    const { sectionErrors } = catalogue;
    const hasErrors = Object.keys(sectionErrors).length > 0;
    const isEmpty = !hasLibraryItems(inLibrary.counts);
    if (isEmpty && hasErrors && !importedToDatabase) throw new Error('No section could be loaded');
    const { counts, providerInfo } = isEmpty && !importedToDatabase ? withCounts(loaded) : inLibrary;
    return {
      counts,
      providerInfo: { ...account.providerInfo, ...providerInfo },
      loadedFromCache: false,
      ...(importedToDatabase && { importedToDatabase }),
      ...(hasErrors && { sectionErrors }),
    };
  }
}
