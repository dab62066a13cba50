import type { ProviderProfile } from '../../core/providerProfile';
import type { ShouldContinue } from '../../core/timing/createShouldContinue';
import { filterEpgByChannels } from '../../library/epgLookup/epgFilters';
import { getRelevantEpgKeysForChannels } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { areProviderEpgSourcesPublished } from '../../library/guide/epgSourcePublication';
import { mergeEpgProgramSlice } from '../../library/guide/mergeEpgProgramSlice';
import type { LibraryChannel } from '../../library/libraryTypes';
import { loadStalkerEpg } from '../../providers/stalker/loadStalkerEpg';
import { isBeyondLimit } from '../../providers/stalker/StalkerProviderError';
import { type EpgWindow, INITIAL_CHANNELS } from './initialEpgWindow';
import { type EpgSliceTarget, saveEpgSliceToDatabase } from './saveEpgSliceToDatabase';

interface PortalGuideLoad {
  profile: ProviderProfile;
  signal: AbortSignal;
  shouldContinue: ShouldContinue;
}

/** What a portal tells of all its channels at once, during one load of its guide. */
export class PortalGuide {
  readonly #load: PortalGuideLoad;
  readonly #window: EpgWindow;
  #channels: readonly LibraryChannel[] = [];
  #epg: EpgRecord | null = null;

  constructor(load: PortalGuideLoad, window: EpgWindow) {
    this.#load = load;
    this.#window = window;
  }

  /** Not of a portal that tells of one channel at a time, when somebody looks at it. */
  get hasCome(): boolean {
    return this.#epg !== null;
  }

  get hasProgrammes(): boolean {
    return this.#epg !== null && Object.keys(this.#epg).length > 0;
  }

  /** @param mayBeEmpty where there is no guide to lose by it */
  async ask(channels: readonly LibraryChannel[], mayBeEmpty: boolean): Promise<void> {
    const epg = await loadStalkerEpg({ ...this.#load, ...this.#window, channels }).catch((error) => {
      // Of too many channels at once it tells as well one at a time.
      if (isBeyondLimit(error)) return null;
      throw error;
    });
    if (!epg) return;
    // A portal that is out of order knows no programmes: written over the stored guide, these would count for a day.
    if (Object.keys(epg).length === 0 && !mayBeEmpty) throw new Error('The portal sent an empty guide');
    this.#channels = channels;
    this.#epg = filterEpgByChannels(epg, channels).epg;
  }

  /** What the screens start with. All of it would hold keys and drawing for half a second on its way to them. */
  get initialPart(): EpgRecord {
    return filterEpgByChannels(this.#epg ?? {}, this.#channels.slice(0, INITIAL_CHANNELS)).epg;
  }

  /** Adds that part to what the documents told of the same channels. */
  addInitialPartTo(epg: EpgRecord): void {
    for (const [key, programmes] of Object.entries(this.initialPart)) {
      const ofChannel = programmes.map((programme) => ({ ...programme, channelId: key }));
      epg[key] = mergeEpgProgramSlice(ofChannel, epg[key] ?? []);
    }
  }

  /** Stores it as the whole guide. */
  async store(): Promise<void> {
    const db = await getEpgDatabase();
    await this.#save([...getRelevantEpgKeysForChannels(this.#channels)], {
      // Many leave out what is on now, and tell of it where somebody looks, as of later days. What is stored of documents goes:
      // people have removed them.
      keepsRest: await areProviderEpgSourcesPublished(db, this.#load.profile.id, []),
      // Without the record of an earlier publication, the next load knows the portal's guide for what it is.
      clearSourcePublication: true,
    });
  }

  /** Stores it beside what the documents told: of channels and programmes that the portal does not know, that stays. */
  storeBesideDocuments(): Promise<void> {
    return this.#save(Object.keys(this.#epg ?? {}), { preserveExisting: true });
  }

  async #save(
    channelKeys: readonly string[],
    manner: Pick<EpgSliceTarget, 'preserveExisting' | 'keepsRest' | 'clearSourcePublication'>,
  ): Promise<void> {
    const { profile, shouldContinue } = this.#load;
    if (!this.#epg || !shouldContinue()) return;
    await saveEpgSliceToDatabase(this.#epg, {
      providerId: profile.id,
      channelKeys,
      windowStartMs: this.#window.startMs,
      windowEndMs: this.#window.endMs,
      shouldContinue,
      ...manner,
    });
  }
}
