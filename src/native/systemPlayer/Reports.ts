import type { Off } from '../off';
import type { SystemPlayerEvents } from '../systemPlayer';

type Listener<Event extends keyof SystemPlayerEvents> = (report: SystemPlayerEvents[Event]) => void;

/** Who listens to a player. */
export class Reports {
  readonly #listeners: { [Event in keyof SystemPlayerEvents]?: Set<Listener<Event>> } = {};

  on<Event extends keyof SystemPlayerEvents>(event: Event, run: Listener<Event>): Off {
    const listeners: Set<Listener<Event>> = this.#listeners[event] ?? new Set();
    Object.assign(this.#listeners, { [event]: listeners.add(run) });
    return () => void listeners.delete(run);
  }

  send<Event extends keyof SystemPlayerEvents>(event: Event, report: SystemPlayerEvents[Event]): void {
    for (const run of [...(this.#listeners[event] ?? [])]) run(report);
  }
}
