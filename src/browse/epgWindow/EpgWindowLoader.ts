import { createPublishedValue } from '../../core/publishedValue';
import { EpgWindowRetryError } from '../../epg/archive/EpgWindowRetryError';
import { getEpgRetryDelayMs } from '../../epg/refreshStatus/epgRefreshStatus';
import { getRelevantEpgKeysForChannels } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { type EpgTimeRange, getUncoveredEpgWindowRanges, mergeEpgVisibleWindow } from './epgWindowRecords';

export interface EpgWindowRequest {
  channels: readonly LibraryChannel[];
  /** Names the channels: what was loaded for others does not cover these. */
  channelSignature: string;
  window: EpgTimeRange;
  /** Another one when the guide has been refreshed: what was loaded before is old then. */
  revision: unknown;
  /** The signal fires when something else is shown. */
  load(
    channels: readonly LibraryChannel[],
    startMs: number,
    endMs: number,
    options: { signal: AbortSignal },
  ): Promise<EpgRecord>;
}

interface LoadedEpgWindow {
  channelSignature: string;
  revision: unknown;
  records: EpgRecord;
  /** The time that is loaded completely. */
  covered: EpgTimeRange | null;
  /** The time that has been asked for, also when it failed, unless the next try is a moment away. */
  answered: EpgTimeRange | null;
}

export const NO_EPG: EpgRecord = Object.freeze(Object.create(null));
const SHORTEST_RETRY_MS = 1000;
/** Nobody is told for so short a time that there is nothing. */
const MOMENT_MS = 5000;

/** Loads the programmes of the channels and hours that somebody looks at. Hours that stay in view are not loaded again. */
export class EpgWindowLoader {
  readonly loaded = createPublishedValue<LoadedEpgWindow>({
    channelSignature: '',
    revision: undefined,
    records: NO_EPG,
    covered: null,
    answered: null,
  });
  #request: EpgWindowRequest | null = null;
  #left = new AbortController();
  #stopRetry = () => {};

  /** Takes the place of the request before; what that one still brings is ignored. */
  show(request: EpgWindowRequest): void {
    this.close();
    const { channels, window } = request;
    if (channels.length === 0 || !(window.endMs > window.startMs)) return;
    this.#request = request;
    this.#left = new AbortController();
    void this.#load(request);
  }

  close(): void {
    this.#request = null;
    this.#left.abort();
    this.#stopRetry();
  }

  async #load(request: EpgWindowRequest): Promise<void> {
    const { channels, channelSignature, window, revision, load } = request;
    const before = this.loaded.get();
    const isCurrent = before.revision === revision;
    // The rows that stay in view keep what they show until the new load is there.
    const known = isCurrent ? before.records : NO_EPG;
    const covered = isCurrent && before.channelSignature === channelSignature ? before.covered : null;
    const pieces = getUncoveredEpgWindowRanges(window, covered);
    const { signal } = this.#left;
    const results = await Promise.allSettled(
      pieces.map(async ({ startMs, endMs }) => load(channels, startMs, endMs, { signal })),
    );
    if (this.#request !== request) return;
    const keys = getRelevantEpgKeysForChannels(channels);
    const now = clock.now();
    let records = mergeEpgVisibleWindow(known, NO_EPG, keys, window);
    let retryAt = Number.POSITIVE_INFINITY;
    for (const result of results) {
      const error: unknown = result.status === 'rejected' ? result.reason : undefined;
      const partial = error instanceof EpgWindowRetryError ? error : undefined;
      const incoming = result.status === 'fulfilled' ? result.value : partial?.records;
      if (incoming) records = mergeEpgVisibleWindow(records, incoming, keys, window);
      if (error) retryAt = Math.min(retryAt, partial?.retryAt ?? now + getEpgRetryDelayMs(1));
    }
    const isComplete = retryAt === Number.POSITIVE_INFINITY;
    this.loaded.set({
      channelSignature,
      revision,
      records,
      covered: isComplete ? window : null,
      answered: retryAt - now < MOMENT_MS ? null : window,
    });
    if (isComplete) return;
    this.#stopRetry = clock.setTimer(
      () => void this.#load(request),
      Math.max(SHORTEST_RETRY_MS, retryAt - now),
    );
  }
}
