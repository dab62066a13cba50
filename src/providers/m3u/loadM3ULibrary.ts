import { translationService } from '../../core/i18n/translationService';
import { logger } from '../../core/logging/logger';
import { withoutTrailing } from '../../core/providerAddresses/withoutTrailing';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import {
  findFilmsAmongChannels,
  getProviderM3UIdentityIndexStatus,
} from '../../library/catalogue/providerLibrary';
import { sectionOfKind } from '../../library/keys/librarySection';
import type { LibraryKind, LibrarySection } from '../../library/libraryTypes';
import type { M3UIdentityEntry } from '../../library/playlistChanges/m3uIdentityAliases';
import type { PlaylistChange } from '../../library/playlistChanges/PlaylistChange';
import { CatalogueImport, hasLibraryItems, withCounts } from '../CatalogueImport';
import type { CacheFile } from '../cacheFile';
import type { LibraryLoadResult } from '../libraryLoadTypes';
import { hasLoadErrorCode, ProviderLoadError } from '../ProviderLoadError';
import { requiresLocalProviderCredentials } from '../profileCredentials';
import type { SectionImport } from '../SectionImport';
import { downloadNativeM3UFile, MAX_M3U_BYTES } from './downloadM3UFile';
import { iterateM3UResponseLines } from './iterateM3UResponseLines';
import { LegacyM3ULocatorIndex, loadLegacyM3ULocatorIndex } from './legacyM3ULocatorIndex';
import { M3UResponseStreamError } from './M3UResponseStreamError';
import { M3UAliasCollection } from './m3uAliasCollection';
import { type M3UBatchOptions, parseM3UFromLinesBatched } from './parseM3U';
import { episodeIdentities, identityOfItem } from './playlistIdentityEntries';
import type { M3USeriesEpisodeEntry } from './playlistItems';
import { SharedNames } from './SharedNames';

export interface M3ULoadOptions {
  /** Loads every section, and asks the server for a fresh list. */
  forceUpdate?: boolean;
  /** Asked after the parse and right before each section is published. */
  shouldPersist?(): boolean;
  signal?: AbortSignal;
  /** Moves the user's data along with the items and categories of the playlist. */
  onIdentityMigration?(changes: PlaylistChange[]): Promise<unknown>;
  /**
   * Told of each published section whose changes are stored and can be carried out by themselves, before the next one is
   * published: until then, what people have locked in it is open. Never fails.
   */
  onSectionChange?(section: LibrarySection): unknown;
  identityMigrationPending?: boolean;
  identityMigrationEnabled?: boolean;
  sourceGeneration?: string;
}

type Flags = Record<LibraryKind, boolean>;

const KINDS: readonly LibraryKind[] = ['live', 'movie', 'series'];
const BATCH_SIZE = 500;
/** Some servers have the login of an account in the path. */
const LOGIN_IN_PATH = /\/playlist\/[^/]+\/[^/]+\/m3u/i;
/** What accounts get their playlists from ends each of its lines. */
const ACCOUNT_PLAYLIST = /\/get\.php\?/i;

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
  const { forceUpdate = false, shouldPersist = () => true, signal, sourceGeneration } = options;
  if (profile.type !== 'm3u') return null;
  if (requiresLocalProviderCredentials(profile)) {
    throw new Error(translationService.t('providerCredentialsRequired'));
  }
  const catalogue = new CatalogueImport(KINDS, {
    profileId: profile.id,
    sourceType: 'm3u',
    sourceGeneration,
    signal,
    shouldPersist,
  });
  const stored = !forceUpdate && (await catalogue.skipCompleteSections());
  if (stored) return stored;

  let file: CacheFile;
  const url = withoutTrailing((profile.url ?? '').trim(), '/');
  try {
    const headers = forceUpdate ? { 'Cache-Control': 'no-cache', Pragma: 'no-cache' } : undefined;
    file = await downloadNativeM3UFile(url, { headers }, signal);
  } catch (error) {
    catalogue.logFailure('Network error fetching M3U:', error);
    const code = isAccountRefused(url, error) ? 'accountRefused' : 'm3uDownloadError';
    return catalogue.cachedFailureResult(new ProviderLoadError(code, error));
  }
  try {
    const migration = await prepareIdentityMigration(profile.id, catalogue.due, options);
    const endsEachLine = ACCOUNT_PLAYLIST.test(url) || LOGIN_IN_PATH.test(url);
    return await importPlaylist({ file, endsEachLine }, catalogue, migration, options).catch((error) => {
      if (hasLoadErrorCode(error, 'm3uEmptyError')) return catalogue.cachedFailureResult(error);
      if (error instanceof M3UResponseStreamError) catalogue.logFailure('M3U stream parsing limit:', error);
      catalogue.logFailure('M3U parsing error:', error);
      return catalogue.cachedFailureResult(new ProviderLoadError('m3uFormatError', error));
    });
  } finally {
    await file.delete().catch(() => {});
  }
}

/** A server gives no reason where it does not let the login of the address in. */
function isAccountRefused(url: string, error: unknown): boolean {
  const { status } = (error ?? {}) as { status?: unknown };
  const namesLogin = /[?&]password=/.test(url) || LOGIN_IN_PATH.test(url);
  return namesLogin && [401, 403, 404].includes(Number(status));
}

interface IdentityMigration {
  aliases: M3UAliasCollection;
  /** Sections whose stored items are not in the identity index yet. */
  legacyKinds: readonly LibraryKind[];
  /** Films that an earlier version took for channels. */
  hasFilmsAmongChannels: boolean;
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
  const aliases = new M3UAliasCollection(profileId, index);
  const filmsAmongChannels = await findFilmsAmongChannels(profileId);
  aliases.addFound(filmsAmongChannels);
  return { aliases, legacyKinds, hasFilmsAmongChannels: filmsAmongChannels.length > 0 };
}

async function importPlaylist(
  { file, endsEachLine }: { file: CacheFile; endsEachLine: boolean },
  catalogue: CatalogueImport<LibraryKind>,
  migration: IdentityMigration | null,
  { shouldPersist = () => true, signal, onIdentityMigration, onSectionChange }: M3ULoadOptions,
): Promise<LibraryLoadResult> {
  const sections: SectionImport<LibraryKind>[] = [];
  /** Servers that tell no length may break off without a sign. */
  let isCutOff = false;

  /** Stages a batch of a section; after a failure the others go on without it. */
  function stage<T>(
    kind: LibraryKind,
    identitiesOf: (item: T) => readonly M3UIdentityEntry[],
    insert: (session: ProviderLibraryImportSession, batch: T[]) => Promise<unknown>,
  ) {
    return async (batch: T[]) => {
      const section = sections.find(({ name }) => name === kind);
      await section?.stage(async (session) => {
        if (migration?.legacyKinds.includes(kind)) {
          for (const entry of batch.flatMap(identitiesOf)) migration.aliases.collectAlias(entry);
        }
        await insert(session, batch);
      });
    };
  }

  const publish = (section: SectionImport<LibraryKind>, hasHandedOn: boolean) =>
    section.publish(async (session) => {
      if (migration && !migration.legacyKinds.includes(section.name)) {
        migration.aliases.addFound(await session.getM3UIdentityAliases());
      }
      return {
        identityAliases: migration?.aliases.ofSections([sectionOfKind(section.name)]) ?? [],
        m3uIdentityMigration: migration !== null,
        isCutOff,
        hasHandedOn,
      };
    });

  try {
    for (const kind of catalogue.due) {
      const section = await catalogue.beginSection(kind);
      sections.push(section);
      if (section.failure) throw section.failure;
    }
    const sharedNames = new SharedNames();
    const parse = (handlers: M3UBatchOptions) =>
      parseM3UFromLinesBatched(
        iterateM3UResponseLines(
          { headers: { get: () => null } },
          {
            maxBytes: MAX_M3U_BYTES,
            nativeFile: file,
            onUnfinishedLine(line) {
              isCutOff = line.startsWith('#EXTINF:') || (endsEachLine && !file.isAnnounced);
            },
          },
        ),
        {
          batchSize: BATCH_SIZE,
          sharedNames,
          materializeSeries: false,
          shouldContinue: () => !signal?.aborted,
          onChannelsBatch: stage(
            'live',
            (channel) => [identityOfItem('live', channel)],
            (session, batch) => session.insertChannelsBatch(batch),
          ),
          ...handlers,
        },
      );
    const parsed = await parse({
      onMoviesBatch: stage(
        'movie',
        (movie) => [identityOfItem('vod', movie)],
        (session, batch) => session.insertMoviesBatch(batch),
      ),
      onSeriesBatch: stage(
        'series',
        (series) => [identityOfItem('series', series)],
        (session, batch) => session.insertSeriesBatch(batch),
      ),
      onSeriesEpisodesBatch: stage<M3USeriesEpisodeEntry>(
        'series',
        episodeIdentities,
        async (session, batch) => {
          if (migration) await session.insertM3UIdentityBatch(batch.flatMap(episodeIdentities));
          await session.insertSeriesEpisodesBatch(batch);
        },
      ),
    });
    if (!hasLibraryItems(parsed)) throw new ProviderLoadError('m3uEmptyError');
    // Of two items with the same id the library shows the one that came last.
    if (sharedNames.cameLate) await parse({ sharedNamesOnly: true });
    migration?.aliases.settle();

    const wasOvertaken = !shouldPersist();
    const published: LibraryKind[] = [];
    // Until the films are published, their former places among the channels say which were locked. The disk may have room
    // for the few channels that are left, and none for them.
    const { hasFilmsAmongChannels = false } = migration ?? {};
    const haveFilmsCome = hasFilmsAmongChannels && parsed.movies + parsed.series > 0;
    for (const section of hasFilmsAmongChannels ? sections.toReversed() : sections) {
      const isOfChannels = section.name === 'live';
      const missing = hasFilmsAmongChannels && sections.find(({ failure }) => failure)?.failure;
      if (missing && isOfChannels) await section.giveUp(missing);
      else if (await publish(section, haveFilmsCome && isOfChannels)) {
        published.push(section.name);
        const name = sectionOfKind(section.name);
        // What people have made of such films stands among the channels, and follows them once all sections are there.
        const isDue = !hasFilmsAmongChannels && migration?.aliases.ofSections([name]).length;
        if (isDue) await onSectionChange?.(name);
      }
    }
    if (isCutOff) await catalogue.noteIncomplete(new Error('The playlist breaks off'));
    const { sectionErrors } = catalogue;
    if (wasOvertaken) return { ...withCounts(parsed), loadedFromCache: false, sectionErrors };
    const inLibrary = await catalogue.describeLoaded();
    if (migration && !migration.aliases.isEmpty && published.length > 0) {
      await onIdentityMigration?.(migration.aliases.ofSections(published.map(sectionOfKind)));
    }
    return {
      ...inLibrary,
      importedToDatabase: published.length > 0,
      loadedFromCache: false,
      sectionErrors,
    };
  } catch (error) {
    const failure = error instanceof Error ? error : new Error('playlist import failed');
    await Promise.all(sections.map((section) => section.giveUp(failure)));
    throw error;
  }
}
