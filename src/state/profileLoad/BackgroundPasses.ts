import type { ProviderProfile } from '../../core/providerProfile';
import { delay } from '../../core/timing/delay';
import type { LibraryScope } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { PendingInvalidations } from '../profiles/PendingInvalidations';
import type { PublishedProfiles } from '../profiles/ProfilesController';
import { hasProviderGuide } from './BackgroundLoader';
import { isProviderLibraryComplete } from './isProviderLibraryComplete';
import type { RunningLoads } from './RunningLoads';

const FOREGROUND_WAIT_MS = 1_000;

export interface BackgroundPassServices {
  isTV: boolean;
  loads: RunningLoads;
  pendingInvalidations: PendingInvalidations;
  loadProfileInBackground(profile: ProviderProfile): Promise<void>;
}

/** Every load brings new account facts: with them two profiles that never complete would set each other off for ever. */
function keyOf(profiles: readonly ProviderProfile[], scope: LibraryScope): string {
  return JSON.stringify([scope.type, profiles.map((profile) => ({ ...profile, providerInfo: undefined }))]);
}

/** A TV set loads one provider until all of them are asked for. */
export const loadsOthers = (isTV: boolean, scope: LibraryScope): boolean => !isTV || scope.type === 'all';

/** Goes through the profiles once after each change of their list, and loads what they lack of library and guide. */
export class BackgroundPasses {
  readonly #services: BackgroundPassServices;
  #key = '';
  #end: Off | undefined;

  constructor(services: BackgroundPassServices) {
    this.#services = services;
  }

  follow({ profiles, currentProfile, libraryScope }: PublishedProfiles): void {
    const { isTV } = this.#services;
    // Between two providers a TV set shows none, and all count as asked for.
    const isWanted =
      loadsOthers(isTV, libraryScope) && (!isTV || profiles.some(({ id }) => id === currentProfile?.id));
    const key = isWanted ? keyOf(profiles, libraryScope) : '';
    if (key === this.#key) return;
    this.stop();
    this.#key = key;
    if (isWanted && profiles.length > 1) this.#begin(profiles);
  }

  /** A load that runs goes on to its end. */
  stop(): void {
    this.#key = '';
    this.#end?.();
    this.#end = undefined;
  }

  #begin(profiles: readonly ProviderProfile[]): void {
    let isOver = false;
    let stopTimer: Off | undefined;
    const start = () => {
      if (this.#services.loads.foregroundProfileId === undefined) void this.#run(profiles, () => isOver);
      else stopTimer = clock.setTimer(start, FOREGROUND_WAIT_MS);
    };
    this.#end = () => {
      isOver = true;
      stopTimer?.();
    };
    start();
  }

  async #run(profiles: readonly ProviderProfile[], isOver: () => boolean): Promise<void> {
    const { loads, pendingInvalidations, loadProfileInBackground } = this.#services;
    for (const profile of profiles) {
      // Another one may be opened before this one has all.
      while (!isOver() && loads.foregroundProfileId === profile.id) await delay(FOREGROUND_WAIT_MS);
      if (isOver()) return;
      const cancellations = loads.cancellationsOf(profile.id);
      const isPending = pendingInvalidations.has(profile.id);
      const hasAll =
        !isPending && (await isProviderLibraryComplete(profile.id)) && (await hasProviderGuide(profile.id));
      if (hasAll) continue;
      if (isOver() || cancellations !== loads.cancellationsOf(profile.id)) return;
      await loadProfileInBackground(profile);
    }
  }
}
