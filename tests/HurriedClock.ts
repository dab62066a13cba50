import { vi } from 'vitest';
import { getStorageMap } from '../src/core/storage/asyncStorage';
import { importLoaders } from '../src/imports/loaders';
import { clock } from '../src/native/clock';
import { RunningLoads } from '../src/state/profileLoad/RunningLoads';

interface Wait {
  endsAt: number;
  run(): void;
}

/** During a load, shorter ones are limits of requests, which take as long as they take. */
const LONG_MS = 60_000;
const QUIET_TURNS = 8;

/** A clock that jumps to whatever is next as soon as no load runs: a day takes seconds. */
export class HurriedClock {
  readonly #waits = new Set<Wait>();
  #skippedMs = 0;
  #sleptMs = 0;
  #running = 0;

  constructor() {
    const { setTimer, monotonicNow } = clock;
    const dateNow = Date.now;
    vi.spyOn(Date, 'now').mockImplementation(() => dateNow() + this.#skippedMs + this.#sleptMs);
    vi.spyOn(clock, 'monotonicNow').mockImplementation(() => monotonicNow() + this.#skippedMs);
    vi.spyOn(clock, 'setTimer').mockImplementation((run, ms) => {
      if (this.#running > 0 && ms < LONG_MS) return setTimer(run, ms);
      const wait = { endsAt: clock.monotonicNow() + ms, run };
      this.#waits.add(wait);
      return () => void this.#waits.delete(wait);
    });
    this.#count('beginForeground', 1);
    this.#count('endForeground', -1);
    this.#count('beginBackground', 1);
    this.#count('endBackground', -1);
    // A guide also comes again by itself, without its library.
    const { loadIptvEpg } = importLoaders;
    vi.spyOn(importLoaders, 'loadIptvEpg').mockImplementation(async (options) => {
      this.#running += 1;
      return loadIptvEpg(options).finally(() => {
        this.#running -= 1;
      });
    });
  }

  async pass(hours: number): Promise<void> {
    const end = clock.monotonicNow() + hours * 3_600_000;
    for (;;) {
      await this.#whenQuiet();
      const [next] = [...this.#waits].sort((a, b) => a.endsAt - b.endsAt);
      const now = clock.monotonicNow();
      // Whole ones, as the clock gives them.
      this.#skippedMs += Math.ceil(Math.max(0, Math.min(next?.endsAt ?? end, end) - now));
      if (!next || next.endsAt > end) return;
      this.#waits.delete(next);
      next.run();
    }
  }

  /** The computer sleeps, and its timers with it: only the clock on the wall goes on. */
  sleep(hours: number): void {
    this.#sleptMs += hours * 3_600_000;
  }

  #count(name: 'beginForeground' | 'endForeground' | 'beginBackground' | 'endBackground', by: number): void {
    const original = RunningLoads.prototype[name] as (...args: unknown[]) => unknown;
    const counting = (self: RunningLoads, args: unknown[]) => {
      const result = original.apply(self, args);
      // Of a profile that is being loaded already.
      if (name !== 'beginBackground' || result) this.#running += by;
      return result;
    };
    vi.spyOn(RunningLoads.prototype, name).mockImplementation(function (
      this: RunningLoads,
      ...args: unknown[]
    ) {
      return counting(this, args) as never;
    });
  }

  /** Whoever wakes reads the storage before he loads something. */
  async #whenQuiet(): Promise<void> {
    for (let turns = 0; turns < QUIET_TURNS; turns += 1) {
      while (this.#running > 0) {
        await new Promise((resolve) => setTimeout(resolve, 5));
        turns = 0;
      }
      await getStorageMap([]);
      await clock.yieldToUi();
    }
  }
}
