/*
 * Answers whether the player's full screen has come back for a given stream, and navigates there
 * if needed. A request becomes a single waiter, which is looked at again whenever the screen or
 * the app state changes. It settles true once the screen stands, and false when the stream or
 * playback session changes, navigation throws, time runs out or the owner unmounts. Call update
 * before anything else, because the checks read the last screen, and mount to hear of app state
 * changes.
 */
import { type AppStateName, appLifecycle } from '../../../native/appLifecycle';
import { clock } from '../../../native/clock';
import type { Off } from '../../../native/off';
import { playerPresentation } from '../../../state/playback/playerPresentation';
import type { PlayerPresentationState } from '../../../state/playback/transitionPlayerPresentation';
import type { RootNavigation } from '../../../ui/ui';
import type { PictureInPictureIdentity } from './preparedPictureInPictureRules';

/** What the player shows, and how much of its screen is there. */
export interface PlayerScreen extends PictureInPictureIdentity {
  presentationMode: PlayerPresentationState['mode'];
  isRouteFocused: boolean;
  isRouteTransitionReady: boolean;
  getPlaybackSessionGeneration(): number;
}

interface Waiter {
  snapshot: PictureInPictureIdentity;
  playbackGeneration: number;
  /**
   * Kept so that a second request for the same snapshot can share the answer.
   */
  promise: Promise<boolean>;
  /**
   * Navigation is asked for once per wait, though many updates may arrive before the screen
   * stands.
   */
  hasNavigated: boolean;
  settle(isRestored: boolean): void;
}

const LONGEST_WAIT_MS = 8000;

/**
 * Two undefined generations count as the same here.
 */
const isSameGeneration = (a: PictureInPictureIdentity, b: PictureInPictureIdentity) =>
  a.playerSessionGeneration === b.playerSessionGeneration;

/** Brings the player's full screen back when people return from the small window of the system. */
export class PlayerScreenRestore {
  readonly #navigation: Pick<RootNavigation, 'isReady' | 'getCurrentRoute' | 'navigate'>;
  #screen!: PlayerScreen;
  /**
   * Read once at construction; after that it follows the subscription made in mount.
   */
  #appState: AppStateName = appLifecycle.current();
  #waiter: Waiter | null = null;

  constructor(navigation: Pick<RootNavigation, 'isReady' | 'getCurrentRoute' | 'navigate'>) {
    this.#navigation = navigation;
  }

  /** Call it with every change of the screen, and first of all. */
  update(screen: PlayerScreen): void {
    this.#screen = screen;
    this.#evaluate();
  }

  mount(): Off {
    const off = appLifecycle.subscribe((state) => {
      this.#appState = state;
      this.#evaluate();
    });
    return () => {
      off();
      // Whoever still waits gets an answer instead of hanging until the time limit.
      this.#waiter?.settle(false);
    };
  }

  /** False when the screen does not come, or comes with another stream. It never rejects. */
  readonly restoreUI = (snapshot: PictureInPictureIdentity): Promise<boolean> => {
    if (!this.#shows(snapshot) || !this.#navigation.isReady()) return Promise.resolve(false);
    // A waiter whose stream or session is gone is settled first, otherwise it would block the new
    // request.
    if (this.#waiter && !this.#isCurrent(this.#waiter)) this.#waiter.settle(false);
    if (this.#waiter) {
      // Both are of the stream on screen, so only the player's own generation can tell them apart.
      const isSame = isSameGeneration(this.#waiter.snapshot, snapshot);
      return isSame ? this.#waiter.promise : Promise.resolve(false);
    }
    // With the screen already standing, no navigation and no timer are needed.
    if (this.#isRestored()) return Promise.resolve(true);
    return this.#wait(snapshot);
  };

  #wait(snapshot: PictureInPictureIdentity): Promise<boolean> {
    let resolve!: (isRestored: boolean) => void;
    // The executor runs at once, so resolve is set before the waiter below can be settled.
    const promise = new Promise<boolean>((settle) => {
      resolve = settle;
    });
    // Settling stops this timer, so it cannot end a later waiter that has taken the field.
    const stopTimer = clock.setTimer(() => this.#waiter?.settle(false), LONGEST_WAIT_MS);
    this.#waiter = {
      snapshot,
      playbackGeneration: this.#screen.getPlaybackSessionGeneration(),
      promise,
      hasNavigated: false,
      settle: (isRestored) => {
        // Cleared first, so that an evaluation that follows finds no waiter and cannot settle this
        // one twice.
        this.#waiter = null;
        stopTimer();
        resolve(isRestored);
      },
    };
    // The first look happens right away: an active app navigates now, one in the background waits
    // until it is active.
    this.#evaluate();
    return promise;
  }

  #evaluate(): void {
    const waiter = this.#waiter;
    if (!waiter) return;
    if (!this.#isCurrent(waiter)) waiter.settle(false);
    else if (this.#isRestored()) waiter.settle(true);
    else if (this.#appState === 'active' && !waiter.hasNavigated) {
      // Set before the call, so an update that arrives during the navigation does not start a
      // second one.
      waiter.hasNavigated = true;
      try {
        playerPresentation.restore(this.#navigation);
      } catch {
        // An error becomes false, which keeps the promise from rejecting.
        waiter.settle(false);
      }
    }
  }

  #isCurrent({ snapshot, playbackGeneration }: Waiter): boolean {
    return this.#shows(snapshot) && playbackGeneration === this.#screen.getPlaybackSessionGeneration();
  }

  #shows(snapshot: PictureInPictureIdentity): boolean {
    const screen = this.#screen;
    const { mode, logicalSessionRevision } = playerPresentation.getSnapshot();
    // A generation missing on either side is accepted: undefined with 4 matches, 3 with 4 does
    // not.
    const generations = [snapshot.playerSessionGeneration, screen.playerSessionGeneration];
    // The store and the last reported screen must both agree with the snapshot, since the screen
    // may be one update behind the store.
    return (
      screen.presentationMode !== 'hidden' &&
      mode !== 'hidden' &&
      logicalSessionRevision === snapshot.logicalSessionRevision &&
      screen.logicalSessionRevision === snapshot.logicalSessionRevision &&
      screen.logicalStreamId === snapshot.logicalStreamId &&
      screen.sourceUrlRevision === snapshot.sourceUrlRevision &&
      (generations.includes(undefined) || generations[0] === generations[1])
    );
  }

  /**
   * Everything must hold at once. The route name is asked of the navigation itself, as the other
   * screen values are only as new as the last update.
   */
  #isRestored(): boolean {
    const { presentationMode, isRouteFocused, isRouteTransitionReady } = this.#screen;
    return (
      this.#appState === 'active' &&
      presentationMode === 'fullscreen' &&
      isRouteFocused &&
      isRouteTransitionReady &&
      this.#navigation.getCurrentRoute()?.name === 'Player'
    );
  }
}
