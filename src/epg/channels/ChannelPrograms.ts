import { isDiskFull } from '../../core/database/isDiskFull';
import type { ShouldContinue } from '../../core/timing/createShouldContinue';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { closeEpgWriteDatabase, getEpgDatabase, getEpgWriteDatabase } from '../../library/guide/epgDatabase';
import { mergeEpgProgramSlice } from '../../library/guide/mergeEpgProgramSlice';
import { queryProviderEpgWindow } from '../../library/guide/queryProviderEpgWindow';
import { type EpgSliceOptions, replaceProviderEpgSlice } from '../../library/guide/replaceProviderEpgSlice';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { SqlDatabase } from '../../native/sqlEngine';

/** Of these it takes some megabytes to remember what could not be stored. */
const MOST_UNSTORED = 200;
/** Each connection takes a thread, whose start costs a weak computer more than the programmes of a channel. */
const KEPT_OPEN_MS = 500;

/** What a provider told of one channel. */
export interface ToldPrograms {
  profileId: string;
  channelKeys: readonly string[];
  programs: readonly EpgProgram[];
  startMs: number;
  endMs: number;
  shouldContinue: ShouldContinue;
}

export type ChannelNewsListener = (profileId: string, channelKeys: readonly string[]) => void;

/** Keeps what providers tell of single channels beside their guides. Where the disk is full, people see it all the same. */
export class ChannelPrograms {
  readonly #listeners = new Set<ChannelNewsListener>();
  /** By profile and the key of the channel. */
  readonly #unstored = new Map<string, readonly EpgProgram[]>();
  #writer: Promise<SqlDatabase> | undefined;
  #writes = 0;
  #stopClosing = () => {};

  /** The listener is told whose programmes have been stored. */
  readonly subscribe = (listener: ChannelNewsListener): Off => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  async add({
    profileId,
    channelKeys,
    startMs,
    endMs,
    shouldContinue,
    ...told
  }: ToldPrograms): Promise<void> {
    const programs = channelKeys.flatMap((channelId) =>
      told.programs.map((each) => ({ ...each, channelId })),
    );
    try {
      await this.#write({
        ...{ providerId: profileId, programs, channelKeys, windowStartMs: startMs, windowEndMs: endMs },
        ...{ shouldContinue, preserveExisting: true, updateFreshness: false },
      });
      for (const listener of [...this.#listeners]) listener(profileId, channelKeys);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      for (const channelKey of channelKeys) {
        const key = `${profileId}\0${channelKey}`;
        this.#unstored.delete(key);
        this.#unstored.set(
          key,
          programs.filter(({ channelId }) => channelId === channelKey),
        );
      }
      for (const oldest of this.#unstored.keys()) {
        if (this.#unstored.size <= MOST_UNSTORED) break;
        this.#unstored.delete(oldest);
      }
    }
  }

  async #write(slice: EpgSliceOptions): Promise<void> {
    this.#stopClosing();
    this.#writes += 1;
    this.#writer ??= getEpgWriteDatabase().catch((error) => {
      this.#writer = undefined;
      throw error;
    });
    const writer = this.#writer;
    try {
      await replaceProviderEpgSlice(await writer, slice);
    } finally {
      this.#writes -= 1;
      if (this.#writes === 0) this.#stopClosing = clock.setTimer(() => this.#close(writer), KEPT_OPEN_MS);
    }
  }

  #close(writer: Promise<SqlDatabase>): void {
    this.#writer = undefined;
    // One that could not be opened has failed its caller.
    writer.then(closeEpgWriteDatabase, () => {});
  }

  /** All that is known of the channels in a window. */
  async read(
    profileId: string,
    channelKeys: ReadonlySet<string>,
    fromMs: number,
    toMs: number,
  ): Promise<EpgRecord> {
    const records = await queryProviderEpgWindow(
      await getEpgDatabase(),
      profileId,
      channelKeys,
      fromMs,
      toMs,
    );
    if (this.#unstored.size === 0) return records;
    for (const key of channelKeys) {
      const programs = this.#unstored.get(`${profileId}\0${key}`) ?? [];
      const inWindow = programs.filter(({ start, end }) => end >= fromMs && start <= toMs);
      if (inWindow.length > 0) records[key] = mergeEpgProgramSlice(records[key] ?? [], inWindow);
    }
    return records;
  }

  /** Forgets what is not stored, of a profile or of all. */
  clear(profileId?: string): void {
    for (const key of this.#unstored.keys())
      if (profileId === undefined || key.startsWith(`${profileId}\0`)) this.#unstored.delete(key);
  }
}
