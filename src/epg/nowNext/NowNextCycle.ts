import { chunkValues } from '../../core/database/chunkValues';
import { logger } from '../../core/logging/logger';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { queryProviderEpgChannelKeys } from '../../library/guide/queryProviderEpgChannelKeys';
import { queryProviderEpgNowNext } from '../../library/guide/queryProviderEpgNowNext';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import { ALL_PROVIDERS_SCOPE } from '../../library/scoping/libraryScope';
import { mergeProfileEpgForScope } from '../../library/scoping/mergeProfileEpgForScope';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { SqlDatabase } from '../../native/sqlEngine';
import { cutToNowAndNext } from './currentProgram';

const LONGEST_WAIT_MS = 60_000;
const SHORTEST_WAIT_MS = 1_000;
/** Some portals tell of several channels in a moment, and with each new record lists are drawn anew. */
const NEWS_WAIT_MS = 300;
/** Taken over in a few milliseconds: with thousands at once, keys would wait. */
const CHANNELS_AT_ONCE = 500;

const SHOWN_FIELDS = ['id', 'start', 'end', 'title', 'description'] as const;

/** What the guide database gave for one profile, by its channel keys. */
class ProfileChannels {
  readonly programs: EpgRecord = Object.create(null);
  /** When a channel's programmes have to be read again. */
  readonly boundaries = new Map<string, number>();
  /** A channel may have several keys; they are shown as one. */
  readonly #keysByItem = new Map<string, Set<string>>();
  /** Told of since they were last read. */
  readonly news = new Set<string>();

  keysDueAt(now: number): string[] {
    const due = [...this.boundaries].filter(([, boundary]) => boundary <= now).map(([key]) => key);
    return [...new Set([...due, ...this.news])];
  }

  /** True when the channel has other programmes than before. */
  update(key: string, programs: EpgProgram[], now: number): boolean {
    const times = programs.flatMap(({ start, end }) => [start, end]).filter((time) => time > now);
    this.boundaries.set(key, Math.min(...times));
    const before = this.programs[key];
    const isSame =
      before?.length === programs.length &&
      before.every((program, index) =>
        SHOWN_FIELDS.every((name) => program[name] === programs[index]![name]),
      );
    if (isSame) return false;
    this.programs[key] = programs;
    const item = itemOf(key);
    this.#keysByItem.set(item, (this.#keysByItem.get(item) ?? new Set()).add(key));
    return true;
  }

  /** All programmes of the channels that have one of the keys. */
  ofSameChannels(keys: readonly string[]): EpgRecord {
    const programs: EpgRecord = Object.create(null);
    for (const item of new Set(keys.map(itemOf))) {
      for (const key of this.#keysByItem.get(item) ?? []) programs[key] = this.programs[key]!;
    }
    return programs;
  }
}

const itemOf = (key: string) => parseLibraryKey(key)?.itemId ?? key;

/** Follows the running and the next programmes of some profiles until it is ended. */
export class NowNextCycle {
  readonly #profiles: readonly { id: string }[];
  readonly #fallbackEpg: EpgRecord;
  readonly #publish: (epg: EpgRecord) => void;
  readonly #channels = new Map<string, ProfileChannels>();
  /** By scoped channel key. */
  readonly #nowNext: EpgRecord = Object.create(null);
  #isFullScanDue = true;
  /** When the database last answered; 0 for never. */
  #readAt = 0;
  #isRefreshing = false;
  #hasEnded = false;
  #stopTimer: Off | undefined;

  constructor(
    profiles: readonly { id: string }[],
    fallbackEpg: EpgRecord,
    publish: (epg: EpgRecord) => void,
  ) {
    this.#profiles = profiles;
    this.#fallbackEpg = fallbackEpg;
    this.#publish = publish;
  }

  end(): void {
    this.#hasEnded = true;
    this.#stopTimer?.();
  }

  /** Reads no more than these channels: the provider has told of them. */
  readAgain(profileId: string, channelKeys: readonly string[]): void {
    const channels = this.#channels.get(profileId);
    // Without any, the first read is still to come.
    if (!channels) return;
    const isPlanned = channels.news.size > 0;
    for (const key of channelKeys) channels.news.add(key);
    if (!isPlanned) this.#refreshIn(NEWS_WAIT_MS);
  }

  #refreshIn(waitMs: number): void {
    this.#stopTimer?.();
    this.#stopTimer = clock.setTimer(() => void this.refresh(), waitMs);
  }

  async refresh(): Promise<void> {
    if (this.#hasEnded || this.#isRefreshing) return;
    this.#isRefreshing = true;
    this.#stopTimer?.();
    // Once the clock was put back, the next boundaries are ahead by as much as it was wrong.
    const startedAt = clock.now();
    const isFullScan = this.#isFullScanDue || startedAt < this.#readAt;
    let refreshAt = Number.POSITIVE_INFINITY;
    try {
      const db = await getEpgDatabase();
      let hasChanged = isFullScan;
      for (const { id } of this.#profiles) {
        if (this.#hasEnded) return;
        if (await this.#refreshProfile(db, id, isFullScan)) hasChanged = true;
      }
      if (this.#hasEnded) return;
      this.#isFullScanDue = false;
      this.#readAt = startedAt;
      if (hasChanged) this.#publish(Object.assign(Object.create(null), this.#nowNext));
      refreshAt = this.#firstBoundary();
    } catch (error) {
      if (this.#hasEnded) return;
      logger.warn('[EPG] Failed to read now and next', error);
      this.#isFullScanDue = true;
      // After a later failure the last record is nearer to the truth than what was loaded once.
      if (this.#readAt === 0) this.#publish(cutToNowAndNext(this.#fallbackEpg, clock.now()));
    } finally {
      this.#isRefreshing = false;
    }
    const waitMs = Math.min(LONGEST_WAIT_MS, refreshAt - clock.now());
    this.#refreshIn(Math.max(SHORTEST_WAIT_MS, waitMs));
  }

  async #refreshProfile(db: SqlDatabase, id: string, isFullScan: boolean): Promise<boolean> {
    const now = clock.now();
    const channels = this.#channels.get(id) ?? new ProfileChannels();
    this.#channels.set(id, channels);
    const due = channels.keysDueAt(now);
    // What is told of from here on may come too late for this read.
    channels.news.clear();
    const keys = isFullScan ? await queryProviderEpgChannelKeys(db, id) : due;
    if (keys.length === 0 || this.#hasEnded) return false;
    const rows = await queryProviderEpgNowNext(db, id, keys, now);
    let hasChanged = false;
    for (const part of chunkValues(keys, CHANNELS_AT_ONCE)) {
      const changed = part.filter((key) => channels.update(key, rows[key] ?? [], now));
      if (changed.length > 0) {
        hasChanged = true;
        const epgByProfile = new Map([[id, channels.ofSameChannels(changed)]]);
        const merged = mergeProfileEpgForScope({
          profiles: [{ id }],
          scope: ALL_PROVIDERS_SCOPE,
          epgByProfile,
        });
        Object.assign(this.#nowNext, cutToNowAndNext(merged, clock.now()));
      }
      await clock.yieldToUi();
      if (this.#hasEnded) return false;
    }
    return hasChanged;
  }

  #firstBoundary(): number {
    let first = Number.POSITIVE_INFINITY;
    for (const { boundaries, news } of this.#channels.values()) {
      if (news.size > 0) return 0;
      for (const boundary of boundaries.values()) first = Math.min(first, boundary);
    }
    return first;
  }
}
