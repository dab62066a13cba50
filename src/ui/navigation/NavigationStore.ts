import type { Off } from '../../native/off';
import { type GivenRoute, type Route, reduceStack, type StackAction, type StackState } from './stackState';

export type TransitionEvent = 'transitionStart' | 'transitionEnd';

/** No route has this key. */
export const ANY_ROUTE = '';

interface Hold {
  isActive(): boolean;
  onRefused(action: unknown): void;
}

/** An action that a hold has refused; dispatched again, it passes that hold. */
class HeldAction {
  constructor(
    readonly action: StackAction,
    readonly passed: ReadonlySet<Hold>,
  ) {}
}

/** The one stack of the process: its state, the holds on its routes and who listens. */
export class NavigationStore {
  state: StackState = { index: -1, routes: [] };
  isReady = false;

  #lastKey = 0;
  readonly #holds = new Map<string, Set<Hold>>();
  readonly #drawers = new Set<() => void>();
  readonly #stateListeners = new Set<() => void>();
  readonly #transitionListeners = new Map<string, Set<(event: TransitionEvent) => void>>();

  /** A stack that is mounted again starts anew. */
  start(name: string): void {
    this.state = { index: 0, routes: [{ key: this.#newKey(name), name }] };
  }

  dispatch(given: StackAction | HeldAction): void {
    const { action, passed } = given instanceof HeldAction ? given : new HeldAction(given, new Set());
    const next = reduceStack(this.state, action, (name) => this.#newKey(name));
    if (next === this.state) return;
    const hold = this.#findHold(next.routes, passed);
    if (hold) {
      const held = new HeldAction(action, new Set([...passed, hold]));
      queueMicrotask(() => hold.onRefused(held));
      return;
    }
    this.#apply(next);
  }

  /** Passes every hold: a guard that sends people away from a protected screen must not be refused. */
  resetRoot(index: number, routes: readonly GivenRoute[]): void {
    this.#apply(reduceStack(this.state, { type: 'reset', index, routes }, (name) => this.#newKey(name)));
  }

  hold(routeKey: string, hold: Hold): Off {
    const holds = this.#holds.get(routeKey) ?? new Set();
    this.#holds.set(routeKey, holds.add(hold));
    return () => {
      holds.delete(hold);
      if (!holds.size) this.#holds.delete(routeKey);
    };
  }

  /** Called in the same turn as the change, so that it is drawn at once. */
  onDraw = (run: () => void): Off => {
    this.#drawers.add(run);
    return () => this.#drawers.delete(run);
  };

  onStateChange(run: () => void): Off {
    this.#stateListeners.add(run);
    return () => this.#stateListeners.delete(run);
  }

  /** `ANY_ROUTE` hears those of every route. */
  onTransition(routeKey: string, run: (event: TransitionEvent) => void): Off {
    const listeners = this.#transitionListeners.get(routeKey) ?? new Set();
    this.#transitionListeners.set(routeKey, listeners.add(run));
    return () => {
      listeners.delete(run);
      if (!listeners.size) this.#transitionListeners.delete(routeKey);
    };
  }

  announceTransition(routeKey: string, event: TransitionEvent): void {
    for (const key of [routeKey, ANY_ROUTE])
      for (const run of [...(this.#transitionListeners.get(key) ?? [])]) run(event);
  }

  #findHold(kept: readonly Route[], passed: ReadonlySet<Hold>): Hold | undefined {
    const keys = new Set(kept.map(({ key }) => key));
    const removed = this.state.routes.filter(({ key }) => !keys.has(key));
    return removed
      .toReversed()
      .flatMap(({ key }) => [...(this.#holds.get(key) ?? [])])
      .find((hold) => hold.isActive() && !passed.has(hold));
  }

  #apply(next: StackState): void {
    this.state = next;
    for (const run of this.#drawers) run();
    queueMicrotask(() => {
      for (const run of [...this.#stateListeners]) run();
    });
  }

  #newKey(name: string): string {
    this.#lastKey += 1;
    return `${name}-${this.#lastKey}`;
  }
}

export const navigationStore = new NavigationStore();
