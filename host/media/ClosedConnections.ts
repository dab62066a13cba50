import type { Off } from '../../src/native/off';

/** Seconds after a closing at which a server that still counts the closed stream is asked again. */
const TRIES = [0.5, 1, 1.5, 2, 3, 5];
/** The server hears of a closing after the relay does. */
const WAY_MS = 50;
/** With these, servers refuse one connection too many. Each of them can mean something else as well. */
const TOO_MANY = new Set([401, 403, 429, 458, 509]);

interface Server {
  closedAt: number;
  /** It has said so itself. */
  notBefore: number;
}

/**
 * When the relay last closed something at each server, whichever source it belonged to. Most accounts allow one
 * connection, and many servers count a closed one for another moment: what they refuse until then is not free yet.
 */
export class ClosedConnections {
  /** By the host in the address that the source has: what it leads to often lies elsewhere. */
  readonly #servers = new Map<string, Server>();
  readonly #listeners = new Set<() => void>();

  note({ hostname }: URL): void {
    this.#servers.set(hostname, { closedAt: performance.now() + WAY_MS, notBefore: 0 });
  }

  /** Calls whenever a server that had to be asked again has let somebody in. */
  onLetIn(run: () => void): Off {
    this.#listeners.add(run);
    return () => void this.#listeners.delete(run);
  }

  tellLetIn(): void {
    for (const run of [...this.#listeners]) run();
  }

  /** Milliseconds after which the server should be asked once more; null where its refusal is meant. */
  pauseAfter({ hostname }: URL, status: number, retryAfter = ''): number | null {
    const server = this.#servers.get(hostname);
    if (!server || !TOO_MANY.has(status)) return null;
    const now = performance.now();
    server.notBefore = Math.max(server.notBefore, now + readPause(retryAfter));
    const tries = TRIES.map((seconds) => server.closedAt + seconds * 1000);
    const next = tries.find((time) => time > now && time >= server.notBefore);
    return next === undefined ? null : Math.ceil(next - now);
  }
}

/** Milliseconds, of what a header says in seconds or as a date. */
function readPause(text: string): number {
  const seconds = Number(text);
  return (Number.isNaN(seconds) ? Date.parse(text) - Date.now() : seconds * 1000) || 0;
}
