import type { ProviderProfile } from '../../core/providerProfile';
import { listCategoryReadings } from '../../library/catalogue/catalogueReads';
import type { ProviderLibraryImportSession } from '../../library/catalogue/importSession';
import type { KeptItems } from '../../library/catalogue/keepPublishedItems';
import { kindOfSection } from '../../library/keys/librarySection';
import type { LibrarySection } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { StalkerClient } from './createStalkerClient';
import type { ListReader, ReadingPace } from './ListReader';
import { StagedSection } from './StagedSection';
import { StalkerCatalogError } from './StalkerCatalogError';

/** After so much of a section no further category is begun: the next load goes on from there. */
const MOST_REQUESTS = 512;
/** Whoever waits for the first load waits for television, and for the first films. */
const FIRST_SHARE: Record<LibrarySection, number> = { live: 1, vod: 1 / 4, series: 1 / 4 };

/** From now on: how much is spent of the time and of the requests that a load has for a section, or for a share of it. */
function measureSpending(client: StalkerClient, share: number): () => number {
  const begunAt = clock.monotonicNow();
  const earlierRequests = client.getRequestCount();
  return () =>
    Math.max(
      (clock.monotonicNow() - begunAt) / (client.overallTimeoutMs * share),
      (client.getRequestCount() - earlierRequests) / (MOST_REQUESTS * share),
    );
}

export interface SectionSource {
  reader: ListReader;
  client: StalkerClient;
  profile: ProviderProfile;
  signal?: AbortSignal;
  forceUpdate: boolean;
  onShare: ReadingPace['onShare'];
}

/** Fills the session with what is due of one section, and says what of the library stays beside it. */
export async function importStalkerSection(
  name: LibrarySection,
  session: ProviderLibraryImportSession,
  { reader, signal, onShare, ...source }: SectionSource,
): Promise<{ keeps: KeptItems; failure?: Error }> {
  const published = await listCategoryReadings(source.profile.id, kindOfSection(name));
  const getShareSpent = measureSpending(source.client, published.length === 0 ? FIRST_SHARE[name] : 1);
  const lists = await reader.findLists(name);
  const section = new StagedSection({ ...source, name, session, published, categories: lists.categories });
  await section.stageCategories();
  const collected = await reader.read(lists, section, { getShareSpent, onShare });
  if (signal?.aborted) throw new StalkerCatalogError('cancelled', 'Stalker import cancelled');
  return { failure: collected.failure, keeps: await section.finish(collected) };
}
