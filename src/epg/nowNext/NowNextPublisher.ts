import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { queryProviderEpgChannelKeys } from '../../library/guide/queryProviderEpgChannelKeys';
import { queryProviderEpgNowNext } from '../../library/guide/queryProviderEpgNowNext';
import type { LibraryScope } from '../../library/libraryTypes';
import { createPublishedValue } from '../../library/publishedValue';
import { profilesInScope } from '../../library/scoping/libraryScope';
import { mergeProfileEpgForScope } from '../../library/scoping/mergeProfileEpgForScope';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { SqlDatabase } from '../../native/sqlEngine';
import { findCurrentAndNextPrograms } from './currentProgram';

const LONGEST_WAIT_MS = 60_000;
const SHORTEST_WAIT_MS = 1_000;

/** Shared, so that an empty guide never looks like a change. */
export const EMPTY_EPG: EpgRecord = Object.freeze(Object.create(null));

/** What now and next are worked out for. */
export interface NowNextInput {
  profiles: readonly { id: string }[];
  scope: LibraryScope;
  /** Replaced whenever a guide was loaded. */
  sourceRevision: unknown;
  /** While guides are being removed, nothing is read. */
  isResetting: boolean;
}

/** One profile's part of a cycle. */
interface ProfileState {
  programs: EpgRecord;
  /** When a channel's programmes have to be read again. */
  boundaries: Map<string, number>;
}

const SHOWN_FIELDS = ['id', 'start', 'end', 'title', 'description'] as const;

function areSame(a: readonly EpgProgram[] | undefined, b: readonly EpgProgram[]): boolean {
  return (
    a?.length === b.length &&
    a.every((program, index) => SHOWN_FIELDS.every((field) => program[field] === b[index]![field]))
  );
}

function nextBoundary(programs: readonly EpgProgram[], now: number): number {
  const times = programs.flatMap(({ start, end }) => [start, end]).filter((time) => time > now);
  return Math.min(...times);
}

function cutToNowAndNext(epg: EpgRecord): EpgRecord {
  const now = clock.now();
  const cut: EpgRecord = Object.create(null);
  for (const [key, programs] of Object.entries(epg)) {
    const { currentProgram, nextProgram } = findCurrentAndNextPrograms(programs, now);
    cut[key] = [currentProgram, nextProgram].filter((program) => program !== null);
  }
  return cut;
}

/** Keeps the running and the next programme of every channel in scope, and reads them anew when one of them ends. */
export class NowNextPublisher {
  /** `input` tells what the record belongs to: it is outdated as soon as that has changed. */
  readonly published = createPublishedValue<{ input?: NowNextInput; epg: EpgRecord }>({ epg: EMPTY_EPG });

  /** Begins a cycle, which ends with the returned function. `fallbackEpg` serves while the database cannot. */
  follow(input: NowNextInput, fallbackEpg: EpgRecord = EMPTY_EPG): Off {
    if (input.isResetting) return () => {};
    const publish = (epg: EpgRecord) => {
      const nowNext = cutToNowAndNext(epg);
      this.published.set({ input, epg: Object.keys(nowNext).length > 0 ? nowNext : EMPTY_EPG });
    };
    const cycle = new NowNextCycle(input, fallbackEpg, publish);
    const unsubscribe = appLifecycle.subscribe((state) => {
      if (state === 'active') void cycle.refresh();
    });
    void cycle.refresh();
    return () => {
      unsubscribe();
      cycle.end();
    };
  }
}

class NowNextCycle {
  readonly #input: NowNextInput;
  readonly #fallbackEpg: EpgRecord;
  readonly #publish: (epg: EpgRecord) => void;
  readonly #states = new Map<string, ProfileState>();
  #isFullScanDue = true;
  #isRefreshing = false;
  #hasEnded = false;
  #stopTimer: Off | undefined;

  constructor(input: NowNextInput, fallbackEpg: EpgRecord, publish: (epg: EpgRecord) => void) {
    this.#input = input;
    this.#fallbackEpg = fallbackEpg;
    this.#publish = publish;
  }

  end(): void {
    this.#hasEnded = true;
    this.#stopTimer?.();
  }

  async refresh(): Promise<void> {
    if (this.#hasEnded || this.#isRefreshing) return;
    this.#isRefreshing = true;
    this.#stopTimer?.();
    const isFull = this.#isFullScanDue;
    let refreshAt = Number.POSITIVE_INFINITY;
    try {
      const hasChanged = await this.#readDueChannels(isFull);
      if (this.#hasEnded) return;
      this.#isFullScanDue = false;
      if (hasChanged || isFull) this.#publishStates();
      refreshAt = this.#firstBoundary();
    } catch {
      this.#isFullScanDue = true;
      // A later failure leaves the last record, which is nearer to the truth than what was loaded once.
      if (isFull && !this.#hasEnded) this.#publish(this.#fallbackEpg);
    } finally {
      this.#isRefreshing = false;
    }
    if (this.#hasEnded) return;
    const waitMs = Math.min(LONGEST_WAIT_MS, refreshAt - clock.now());
    this.#stopTimer = clock.setTimer(() => void this.refresh(), Math.max(SHORTEST_WAIT_MS, waitMs));
  }

  /** True when any of them has other programmes than before. */
  async #readDueChannels(isFull: boolean): Promise<boolean> {
    const db = await getEpgDatabase();
    let hasChanged = false;
    for (const { id } of profilesInScope(this.#input.profiles, this.#input.scope)) {
      if (this.#hasEnded) break;
      const state = this.#states.get(id) ?? { programs: Object.create(null), boundaries: new Map() };
      this.#states.set(id, state);
      if (await this.#readProfile(db, id, state, isFull)) hasChanged = true;
    }
    return hasChanged;
  }

  async #readProfile(db: SqlDatabase, id: string, state: ProfileState, isFull: boolean): Promise<boolean> {
    const now = clock.now();
    const { programs, boundaries } = state;
    const keys = isFull
      ? await queryProviderEpgChannelKeys(db, id)
      : [...boundaries.keys()].filter((key) => boundaries.get(key)! <= now);
    if (keys.length === 0 || this.#hasEnded) return false;
    const rows = await queryProviderEpgNowNext(db, id, keys, now);
    let hasChanged = false;
    for (const key of keys) {
      const list = rows[key] ?? [];
      boundaries.set(key, nextBoundary(list, now));
      if (areSame(programs[key], list)) continue;
      programs[key] = list;
      hasChanged = true;
    }
    return hasChanged;
  }

  #publishStates(): void {
    const { profiles, scope } = this.#input;
    const epgByProfile = new Map([...this.#states].map(([id, { programs }]) => [id, programs]));
    this.#publish(mergeProfileEpgForScope({ profiles, scope, epgByProfile }));
  }

  #firstBoundary(): number {
    let first = Number.POSITIVE_INFINITY;
    for (const { boundaries } of this.#states.values()) {
      for (const boundary of boundaries.values()) first = Math.min(first, boundary);
    }
    return first;
  }
}
