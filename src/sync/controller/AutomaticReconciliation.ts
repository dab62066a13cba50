import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncRemoteState } from '../../state/providerSync/ProviderSyncState';
import { type ProviderSyncStartTrigger, shouldRetryProviderSync } from './syncModeRules';

const RETRY_DELAYS = [5_000, 15_000, 45_000];
/** By then, a slow write of a device that was switched on at the same moment has come over the one from here. */
const SECOND_LOOK_MS = 30_000;
/** A television that is left on starts no more, and never comes back to the foreground. */
const LOOK_AGAIN_MS = 3_600_000;
/** How often it is asked whether that time has passed on the wall: the computer may have slept. */
const CLOCK_LOOK_MS = 300_000;

type AutomaticTrigger = Exclude<ProviderSyncStartTrigger, 'manual'>;

interface Services {
  /** Looks at the cloud, and tells what it holds. */
  check(): Promise<ProviderSyncRemoteState>;
  /** Asked before the check: whoever has a decision to make is not overtaken by one that clears its reason. */
  goesOnByItself(): boolean;
  isEnabled(): boolean;
  /** Also asks whether the person still wants it. */
  mayPass(trigger: AutomaticTrigger): Promise<boolean>;
  pass(trigger: AutomaticTrigger): Promise<ProviderSyncResult>;
  /** Nothing may disturb whoever sits before a film, nor go out while a deleted provider is typed anew. */
  isBusy(): boolean;
  /** The check has found something that this device lacks. */
  hasNews(): boolean;
}

/**
 * Brings device and cloud in step without being asked: at the start, after a change that travels, whenever the app comes
 * back to the foreground, and each hour that it stays there. What fails for a moment is tried three times more.
 */
export class AutomaticReconciliation {
  readonly #services: Services;
  #isStopped = true;
  #attempts = 0;
  #latestCycle = 0;
  #beganAt = Number.NEGATIVE_INFINITY;
  #cancelRetry: Off = () => {};
  #unsubscribe: Off = () => {};

  constructor(services: Services) {
    this.#services = services;
  }

  start(): void {
    this.#isStopped = false;
    const offs = [
      appLifecycle.subscribe((state) => {
        if (state !== 'active') return;
        this.#beganAt = Number.NEGATIVE_INFINITY;
        this.#lookIfDue();
      }),
      clock.setRepeating(() => {
        if (appLifecycle.current() === 'active') this.#lookIfDue();
      }, CLOCK_LOOK_MS),
    ];
    this.#unsubscribe = () => {
      for (const off of offs) off();
    };
    this.#begin('startup');
  }

  /** Something has changed that the last cycle did not see. */
  restart(): void {
    if (!this.#isStopped) this.#begin('startup');
  }

  /** Somebody has looked or acted, and got this. What may pass is tried again as after a look of its own. */
  follow(result: ProviderSyncRemoteState): void {
    if (this.#isStopped) return;
    this.#attempts = 0;
    this.#retries('startup', result);
  }

  stop(): void {
    this.#isStopped = true;
    this.#cancelRetry();
    this.#unsubscribe();
  }

  #lookIfDue(): void {
    // The clock may have been put back.
    const isDue = Math.abs(clock.now() - this.#beganAt) >= LOOK_AGAIN_MS;
    if (isDue && !this.#services.isBusy()) this.#begin('foreground');
  }

  #begin(trigger: AutomaticTrigger): void {
    this.#attempts = 0;
    this.#beganAt = clock.now();
    void this.#cycle(trigger);
  }

  async #cycle(trigger: AutomaticTrigger, isSecondLook = false): Promise<void> {
    this.#latestCycle += 1;
    const cycle = this.#latestCycle;
    const isOver = () => this.#isStopped || cycle !== this.#latestCycle;
    this.#cancelRetry();
    const { check, goesOnByItself, isEnabled, mayPass, pass, hasNews } = this.#services;
    const wentOnByItself = goesOnByItself();
    try {
      const remote = await check();
      if (isOver() || this.#retries(trigger, remote)) return;
      this.#attempts = 0;
      if (remote.status !== 'authenticatedReadable' || !wentOnByItself || !(await mayPass(trigger))) return;
      // What somebody watches meanwhile is no reason to write every half minute.
      if (isOver() || !isEnabled() || (isSecondLook && !hasNews())) return;
      const result = await pass(trigger);
      if (isOver() || this.#retries(trigger, result)) return;
      if (result.status === 'uploaded') this.#cycleIn(SECOND_LOOK_MS, trigger, true);
    } catch {
      // The next occasion begins anew.
    }
  }

  #retries(trigger: AutomaticTrigger, result: ProviderSyncRemoteState | ProviderSyncResult): boolean {
    const delay = RETRY_DELAYS[this.#attempts];
    if (result.status !== 'blocked' || !shouldRetryProviderSync(result.reason) || !delay) return false;
    this.#attempts += 1;
    this.#cycleIn(delay, trigger);
    return true;
  }

  #cycleIn(delay: number, trigger: AutomaticTrigger, isSecondLook?: boolean): void {
    this.#cancelRetry();
    this.#cancelRetry = clock.setTimer(() => void this.#cycle(trigger, isSecondLook), delay);
  }
}
