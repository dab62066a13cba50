import { translationService } from '../../core/i18n/translationService';
import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import type { M3UIdentityEntry } from '../../library/catalogue/m3uIdentityAliases';
import {
  beginProviderLibraryImport,
  getProviderLibraryCounts,
  getProviderLibrarySectionCompletion,
  getProviderM3UIdentityIndexStatus,
} from '../../library/catalogue/providerLibrary';
import { sectionOfKind } from '../../library/keys/librarySection';
import type { LibraryKind, M3UIdentityAlias } from '../../library/libraryTypes';
import type { CacheFile } from '../cacheFile';
import { failureText } from '../failureText';
import {
  getProviderInfoCountsFromCounts,
  type LibraryLoadCounts,
  type LibraryLoadResult,
} from '../libraryLoadTypes';
import { requiresLocalProviderCredentials } from '../profileCredentials';
import { downloadNativeM3UFile, MAX_M3U_BYTES } from './downloadM3UFile';
import { getM3UFormatErrorText } from './getM3UFormatErrorText';
import { iterateM3UResponseLines } from './iterateM3UResponseLines';
import { LegacyM3ULocatorIndex, loadLegacyM3ULocatorIndex } from './legacyM3ULocatorIndex';
import { M3UResponseStreamError } from './M3UResponseStreamError';
import { M3UAliasCollection } from './m3uAliasCollection';
import { parseM3UFromLinesBatched } from './parseM3U';
import { channelIdentity, episodeIdentities, movieIdentity, seriesIdentity } from './playlistIdentityEntries';

export interface M3ULoadOptions {
  /** Loads every section, and asks the server for a fresh list. */
  forceUpdate?: boolean;
  /** Asked once, after the parse: false means that nothing is published. */
  shouldPersist?(): boolean;
  signal?: AbortSignal;
  /** Moves the user's data from old item ids to new ones. */
  onIdentityMigration?(aliases: M3UIdentityAlias[]): Promise<unknown>;
  identityMigrationPending?: boolean;
  identityMigrationEnabled?: boolean;
  sourceGeneration?: string;
}

type ImportSession = Awaited<ReturnType<typeof beginProviderLibraryImport>>;
type Flags = Record<LibraryKind, boolean>;

interface SectionImport {
  kind: LibraryKind;
  session: ImportSession;
  error?: string;
}

const KINDS: readonly LibraryKind[] = ['live', 'movie', 'series'];
const BATCH_SIZE = 500;

const isEmpty = ({ channels, movies, series }: LibraryLoadCounts) => channels + movies + series === 0;
const withCounts = (counts: LibraryLoadCounts) => ({
  counts,
  providerInfo: getProviderInfoCountsFromCounts(counts),
});

/** The stored library as the answer to a failure, when there is one. */
async function getCachedM3ULibraryResult(
  profileId: string,
  kinds: readonly LibraryKind[],
  completion: Flags | null,
  message: string,
): Promise<LibraryLoadResult | null> {
  const counts = await getProviderLibraryCounts(profileId).catch(() => null);
  const flags = completion ?? (await getProviderLibrarySectionCompletion(profileId).catch(() => null));
  if (!counts || !flags || (isEmpty(counts) && !Object.values(flags).some(Boolean))) return null;
  return {
    ...withCounts(counts),
    importedToDatabase: false,
    loadedFromCache: true,
    sectionErrors: Object.fromEntries(kinds.map((kind) => [kind, message])),
  };
}

async function readIdentityIndexStatus(profileId: string, kinds: readonly LibraryKind[]): Promise<Flags> {
  try {
    return await getProviderM3UIdentityIndexStatus(profileId, kinds);
  } catch (error) {
    logger.warn('[M3U] Persisted identity index unavailable', error);
    return { live: false, movie: false, series: false };
  }
}

/**
 * Brings the library of a playlist up to date. The playlist goes through a file and in small batches into the library,
 * which shows each section once it is whole. When the download or the format fails, the stored library is the answer.
 */
export async function loadM3ULibrary(
  profile: ProviderProfile,
  options: M3ULoadOptions = {},
): Promise<LibraryLoadResult | null> {
  const { forceUpdate = false, signal } = options;
  if (profile.type !== 'm3u') return null;
  if (requiresLocalProviderCredentials(profile)) {
    throw new Error(translationService.t('providerCredentialsRequired'));
  }

  let completion: Flags | null = null;
  if (!forceUpdate) {
    try {
      completion = await getProviderLibrarySectionCompletion(profile.id);
      if (KINDS.every((kind) => completion?.[kind])) {
        const counts = await getProviderLibraryCounts(profile.id);
        return { ...withCounts(counts), importedToDatabase: true, loadedFromCache: true };
      }
    } catch (error) {
      logger.error('Failed to read M3U cache', error);
      completion = null;
    }
  }
  const kinds = KINDS.filter((kind) => !completion?.[kind]);
  const storedLibraryOr = async (error: Error) => {
    const stored = await getCachedM3ULibraryResult(profile.id, kinds, completion, error.message);
    if (stored) return stored;
    throw error;
  };

  let file: CacheFile;
  try {
    const headers = forceUpdate ? { 'Cache-Control': 'no-cache', Pragma: 'no-cache' } : undefined;
    const url = (profile.url ?? '').trim().replace(/\/+$/, '');
    file = await downloadNativeM3UFile(url, { headers }, signal);
  } catch (error) {
    logger.error('Network error fetching M3U:', error);
    return storedLibraryOr(new Error(translationService.t('m3uDownloadError'), { cause: error }));
  }
  try {
    const migration = await prepareIdentityMigration(profile.id, kinds, options);
    return await importPlaylist(file, profile.id, kinds, migration, options).catch(async (error) => {
      if (error instanceof Error && error.message === translationService.t('m3uEmptyError')) {
        return storedLibraryOr(error);
      }
      if (error instanceof M3UResponseStreamError) logger.error('M3U stream parsing limit:', error);
      logger.error('M3U parsing error:', error);
      return storedLibraryOr(new Error(getM3UFormatErrorText(), { cause: error }));
    });
  } finally {
    await file.delete().catch(() => {});
  }
}

interface IdentityMigration {
  aliases: M3UAliasCollection;
  /** Sections whose stored items are not in the identity index yet. */
  legacyKinds: readonly LibraryKind[];
}

async function prepareIdentityMigration(
  profileId: string,
  kinds: readonly LibraryKind[],
  options: M3ULoadOptions,
): Promise<IdentityMigration | null> {
  const { identityMigrationPending = true, identityMigrationEnabled = identityMigrationPending } = options;
  if (!options.onIdentityMigration || !identityMigrationEnabled) return null;
  const isIndexed = await readIdentityIndexStatus(profileId, kinds);
  const legacyKinds = kinds.filter((kind) => !isIndexed[kind]);
  const index =
    legacyKinds.length > 0
      ? await loadLegacyM3ULocatorIndex(profileId, legacyKinds, options.signal)
      : new LegacyM3ULocatorIndex();
  return { aliases: new M3UAliasCollection(profileId, index), legacyKinds };
}

async function importPlaylist(
  file: CacheFile,
  profileId: string,
  kinds: readonly LibraryKind[],
  migration: IdentityMigration | null,
  options: M3ULoadOptions,
): Promise<LibraryLoadResult> {
  const { shouldPersist = () => true, signal, sourceGeneration } = options;
  const imports: SectionImport[] = [];
  const sectionErrors = () =>
    Object.fromEntries(imports.flatMap(({ kind, error }) => (error === undefined ? [] : [[kind, error]])));

  /** Stages a batch of a section; after a failure the others go on without it. */
  function stage<T>(
    kind: LibraryKind,
    identitiesOf: (item: T) => readonly M3UIdentityEntry[],
    insert: (session: ImportSession, batch: T[]) => Promise<unknown>,
  ) {
    return async (batch: T[]) => {
      const section = imports.find((each) => each.kind === kind);
      if (!section || section.error !== undefined) return;
      try {
        if (migration) {
          const entries = batch.flatMap(identitiesOf);
          if (migration.legacyKinds.includes(kind))
            for (const entry of entries) migration.aliases.collectAlias(entry);
          await section.session.insertM3UIdentityBatch(entries);
        }
        await insert(section.session, batch);
      } catch (error) {
        section.error = failureText(error, 'section import failed');
      }
    };
  }

  const sourceOf = (section: LibraryKind) => ({
    sourceType: 'm3u',
    section,
    sourceGeneration,
    updatedAt: Date.now(),
  });

  async function publish(section: SectionImport): Promise<boolean> {
    const { kind, session, error } = section;
    if (error !== undefined) {
      await session.rollback({ status: 'failed', error });
      return false;
    }
    try {
      if (migration && !migration.legacyKinds.includes(kind)) {
        for (const alias of await session.getM3UIdentityAliases()) migration.aliases.add(alias);
      }
      await session.commit({
        ...sourceOf(kind),
        identityAliases: migration?.aliases.ofSections([sectionOfKind(kind)]) ?? [],
        m3uIdentityMigration: migration !== null,
      });
      return true;
    } catch (failure) {
      section.error = failureText(failure, 'section publish failed');
      await session.rollback({ status: 'failed', error: section.error }).catch(() => {});
      return false;
    }
  }

  try {
    for (const kind of kinds) {
      imports.push({ kind, session: await beginProviderLibraryImport(profileId, sourceOf(kind)) });
    }
    const lines = iterateM3UResponseLines(
      { headers: { get: () => null } },
      { maxBytes: MAX_M3U_BYTES, nativeFile: file },
    );
    const parsed = await parseM3UFromLinesBatched(lines, {
      batchSize: BATCH_SIZE,
      materializeSeries: false,
      shouldContinue: () => !signal?.aborted,
      onChannelsBatch: stage(
        'live',
        (channel) => [channelIdentity(channel)],
        (session, batch) => session.insertChannelsBatch(batch),
      ),
      onMoviesBatch: stage(
        'movie',
        (movie) => [movieIdentity(movie)],
        (session, batch) => session.insertMoviesBatch(batch),
      ),
      onSeriesBatch: stage(
        'series',
        (series) => [seriesIdentity(series)],
        (session, batch) => session.insertSeriesBatch(batch),
      ),
      onSeriesEpisodesBatch: stage('series', episodeIdentities, (session, batch) =>
        session.insertSeriesEpisodesBatch(batch),
      ),
    });
    if (isEmpty(parsed)) throw new Error(translationService.t('m3uEmptyError'));
    migration?.aliases.settle();

    if (!shouldPersist()) {
      await Promise.all(imports.map(({ session }) => session.rollback({ status: 'cancelled' })));
      return { ...withCounts(parsed), loadedFromCache: false, sectionErrors: sectionErrors() };
    }
    const published: LibraryKind[] = [];
    for (const section of imports) if (await publish(section)) published.push(section.kind);
    const counts = await getProviderLibraryCounts(profileId);
    if (migration && !migration.aliases.isEmpty && published.length > 0) {
      await options.onIdentityMigration?.(migration.aliases.ofSections(published.map(sectionOfKind)));
    }
    return {
      ...withCounts(counts),
      importedToDatabase: published.length > 0,
      loadedFromCache: false,
      sectionErrors: sectionErrors(),
    };
  } catch (error) {
    const text = failureText(error, 'playlist import failed');
    await Promise.allSettled(
      imports.map(({ session }) => session.rollback({ status: 'failed', error: text })),
    );
    throw error;
  }
}
