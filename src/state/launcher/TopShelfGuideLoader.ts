/*
 * Fills a guide with programmes for single live channels, in two steps per channel. A load looks
 * the channel up, shows what the given guide already holds for it, then fetches the window of a
 * day and shows both merged. The listener is also the switch: it is checked once the channel
 * lookup has settled, so it must be set before that. The time given at construction bounds the
 * programmes of all channels alike.
 */
import { logger } from '../../core/logging/logger';
import type { CollectionItem } from '../../library/collectionTypes';
import { getEpgLookupKeysForChannel, getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { mergeEpgProgramSlice } from '../../library/guide/mergeEpgProgramSlice';
import type { LibraryChannel, LibraryKey } from '../../library/libraryTypes';
import { selectUpcomingProgrammes, TOP_SHELF_GUIDE_MS, type TvTopShelfGuide } from './tvTopShelfPayload';

export interface TopShelfGuideSources {
  /** Now and next. */
  epg: EpgRecord;
  getChannelById(id: string, providerId?: string): Promise<LibraryChannel | null>;
  loadEpgWindowForChannels(channels: LibraryChannel[], fromMs: number, toMs: number): Promise<EpgRecord>;
}

/** Gathers the programmes of a few channels: first now and next, then those of a whole day. */
export class TopShelfGuideLoader {
  /**
   * The record has no prototype, so a lookup key cannot hit an inherited name such as
   * "constructor".
   */
  readonly guide: TvTopShelfGuide & { channels: Map<LibraryKey, LibraryChannel> } = {
    epg: Object.create(null),
    channels: new Map(),
  };
  /** Told after each gain. Without a listener nobody waits for the guide, and the loader does no more. */
  onChange: (() => void) | null = null;

  readonly #sources: TopShelfGuideSources;
  readonly #now: number;

  constructor(sources: TopShelfGuideSources, now: number) {
    this.#sources = sources;
    this.#now = now;
  }

  async load({ id, libraryKey, providerId }: CollectionItem): Promise<void> {
    // The functions are taken off the object and called without it, so they must not rely on
    // "this".
    const { epg, getChannelById, loadEpgWindowForChannels } = this.#sources;
    const channel = await getChannelById(id, providerId).catch(() => null);
    // A failed lookup counts as no channel. A channel of another provider is dropped too, since
    // its programmes would appear under the wrong item.
    if (!this.#isWanted() || channel?.providerId !== providerId) return;
    this.guide.channels.set(libraryKey, channel);
    const nowAndNext = getEpgProgramsForChannel(epg, channel);
    this.#show(channel, nowAndNext);
    try {
      const window = await loadEpgWindowForChannels([channel], this.#now, this.#now + TOP_SHELF_GUIDE_MS);
      this.#show(channel, mergeEpgProgramSlice(nowAndNext, getEpgProgramsForChannel(window, channel)));
    } catch (error) {
      if (this.#isWanted()) logger.error('Error loading tvOS Top Shelf guide window', error);
    }
  }

  #isWanted(): boolean {
    return this.onChange !== null;
  }

  #show(channel: LibraryChannel, programmes: EpgProgram[]): void {
    const upcoming = selectUpcomingProgrammes(programmes, this.#now);
    // The same list goes under all lookup keys of the channel, and the second step replaces the
    // list of the first.
    for (const key of getEpgLookupKeysForChannel(channel)) this.guide.epg[key] = upcoming;
    this.onChange?.();
  }
}
