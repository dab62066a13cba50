import type { ProviderProfile } from '../../core/providerProfile';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { LoadFailure } from '../../providers/loadFailure';

/** What a load did not bring: some sections, or anything at all. */
export type Shortfall = 'missing' | LoadFailure;

const MINUTE_MS = 60_000;

/** The wait for the next try doubles each time, within these bounds. */
const WAIT_MINUTES: Record<Shortfall, { shortest: number; longest: number }> = {
  missing: { shortest: 1, longest: 24 * 60 },
  // Providers lock accounts that ask too often.
  refused: { shortest: 5, longest: 60 },
  // The house may have been without internet.
  unanswered: { shortest: 5, longest: 5 },
};

export interface LoadEnd {
  /** Everything was asked for, not only what was missing. */
  isRefresh: boolean;
  shortfall?: Shortfall;
  /** The load has brought a part of what was missing: the rest may be as near. */
  hasBroughtMore?: boolean;
}

interface Plan {
  isRefresh: boolean;
  waitMinutes: number;
  /** What people know of it. */
  told?: string;
}

interface NextTry extends Plan {
  isRunning: boolean;
  cancel?: Off;
}

export interface NextTriesServices {
  /** `undefined` for a profile that nobody sees any more. */
  findShownProfile(profileId: string): ProviderProfile | undefined;
  loadProfileInBackground(profile: ProviderProfile, refresh: boolean): Promise<unknown>;
}

/** Asks providers again, behind the screens, for what a load has left out, and leaves them in peace meanwhile. */
export class NextTries {
  readonly #services: NextTriesServices;
  readonly #tries = new Map<string, NextTry>();

  constructor(services: NextTriesServices) {
    this.#services = services;
  }

  /** A whole load of the profile will be tried again: nobody else needs to. */
  isRefreshPlanned(profileId: string | undefined): boolean {
    return profileId !== undefined && (this.#tries.get(profileId)?.isRefresh ?? false);
  }

  /** To be told of every load that ran to its end. */
  follow(profileId: string, { isRefresh, shortfall, hasBroughtMore }: LoadEnd): void {
    const last = this.#tries.get(profileId);
    last?.cancel?.();
    this.#tries.delete(profileId);
    if (!shortfall) return;
    const { shortest, longest } = WAIT_MINUTES[shortfall];
    // What people or the daily refresh ask for is no repetition.
    const doubled = last?.isRunning && !hasBroughtMore ? last.waitMinutes * 2 : 0;
    this.#plan(profileId, {
      isRefresh: isRefresh && shortfall !== 'missing',
      waitMinutes: Math.min(longest, Math.max(shortest, doubled)),
      told: last?.told,
    });
  }

  /** Notes what people are told. False for what they know, as long as the provider has not given everything since. */
  tell(profileId: string, outcome: string): boolean {
    const next = this.#tries.get(profileId);
    if (next?.told === outcome) return false;
    if (next) next.told = outcome;
    return true;
  }

  stop(): void {
    for (const { cancel } of this.#tries.values()) cancel?.();
    this.#tries.clear();
  }

  #plan(profileId: string, plan: Plan): void {
    const next: NextTry = { ...plan, isRunning: false };
    next.cancel = clock.setTimer(() => void this.#try(profileId, next), next.waitMinutes * MINUTE_MS);
    this.#tries.set(profileId, next);
  }

  async #try(profileId: string, next: NextTry): Promise<void> {
    const { findShownProfile, loadProfileInBackground } = this.#services;
    const profile = findShownProfile(profileId);
    if (!profile) return void this.#tries.delete(profileId);
    next.isRunning = true;
    await loadProfileInBackground(profile, next.isRefresh);
    // It was cut short: its end would have taken this one's place.
    if (this.#tries.get(profileId) === next) this.#plan(profileId, next);
  }
}
