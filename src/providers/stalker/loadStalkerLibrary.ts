import type { TranslationKey } from '../../core/i18n/resources';
import type { ProviderProfile } from '../../core/providerProfile';
import type { LibrarySection } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { CatalogueImport } from '../CatalogueImport';
import type { LibraryLoadProgress, LibraryLoadResult } from '../libraryLoadTypes';
import { requiresLocalProviderCredentials } from '../profileCredentials';
import { askTwice } from './catalogueRequests';
import type { StalkerClient } from './createStalkerClient';
import { importStalkerSection } from './importStalkerSection';
import { ListReader } from './ListReader';
import { createProfileClient, requireStalkerIdentity, type StalkerClientFactory } from './profileClient';
import { isStalkerAuthError, isStalkerRefusal, StalkerProviderError } from './StalkerProviderError';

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

interface SectionProgress {
  detailKey: TranslationKey;
  startProgress: number;
  endProgress: number;
}

const SECTION_ORDER: readonly LibrarySection[] = ['live', 'vod', 'series'];

const SECTIONS: Record<LibrarySection, SectionProgress> = {
  live: { detailKey: 'libraryLoad.section.live', startProgress: 0.1, endProgress: 0.22 },
  vod: { detailKey: 'libraryLoad.section.movies', startProgress: 0.25, endProgress: 0.37 },
  series: { detailKey: 'libraryLoad.section.series', startProgress: 0.4, endProgress: 0.52 },
};

/** The whole load is given up after an hour, and what has come by then must still be published. */
const LONGEST_READING_MS = 3_300_000;

/**
 * Brings the library of a Stalker profile up to date, section by section: one that fails keeps what was stored and is
 * tried again by the next load. Only where the portal refuses the device itself the whole load ends.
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
    createProfileClient(profile, { maxRequests: Number.POSITIVE_INFINITY, renewal: 'inTurns' });
  onProgress?.({ progress: 0.04, stepProgress: 0, detailKey: 'stalker.authenticating' });
  try {
    await askTwice(() => client.connect(signal), signal);
  } catch (error) {
    if (!(error instanceof Error) || isStalkerAuthError(error) || signal?.aborted) throw error;
    return { ...(await catalogue.cachedFailureResult(error)), loadedFromCache: false };
  }
  onProgress?.({ progress: 0.07, stepProgress: 1, detailKey: 'stalker.authenticating' });

  const readUntil = clock.monotonicNow() + LONGEST_READING_MS;
  const reader = new ListReader({ client, signal, readUntil });
  const source = { reader, client, profile, signal, forceUpdate };
  let importedToDatabase = false;
  const refusals: StalkerProviderError[] = [];
  for (const name of catalogue.due) {
    const { detailKey, startProgress, endProgress } = SECTIONS[name];
    onProgress?.({ progress: startProgress, stepProgress: 0, detailKey });
    let percent = 0;
    const onShare = (share: number) => {
      const reached = Math.min(99, Math.floor(share * 100));
      if (!(reached > percent)) return;
      percent = reached;
      const progress = startProgress + ((endProgress - startProgress) * percent) / 100;
      onProgress?.({ progress, stepProgress: percent / 100, detailKey });
    };
    const section = await catalogue.beginSection(name);
    let failure: Error | undefined;
    const isPublished = await section.publish(async (session) => {
      const imported = await importStalkerSection(name, session, { ...source, onShare });
      ({ failure } = imported);
      return { keeps: imported.keeps };
    });
    section.failure ??= failure;
    if (isPublished) {
      importedToDatabase = true;
      onProgress?.({ progress: endProgress, stepProgress: 1, detailKey });
    }
    if (isStalkerAuthError(section.failure)) throw section.failure;
    if (isStalkerRefusal(section.failure)) refusals.push(section.failure);
  }
  // Whoever gives nothing to a device refuses it, though it may sign in.
  if (refusals.length === SECTION_ORDER.length)
    throw new StalkerProviderError('auth', 'provider refused all sections', { status: refusals[0]!.status });
  const { sectionErrors } = catalogue;
  return { ...(await catalogue.describeLoaded()), importedToDatabase, loadedFromCache: false, sectionErrors };
}
