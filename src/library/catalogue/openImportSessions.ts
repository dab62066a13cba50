import type { LibraryKind } from '../libraryTypes';

export const IMPORT_SESSION_CLOSED = 'Provider library import session is already closed';

/** A running import as this process knows it. Once closed it refuses everything. */
export class ProviderLibraryImportSessionState {
  readonly #inserted: Record<LibraryKind, number> = { live: 0, movie: 0, series: 0 };
  #closed = false;

  constructor(
    readonly sourceId: string,
    readonly sessionId: string = newSessionId(),
  ) {}

  get isClosed(): boolean {
    return this.#closed;
  }

  assertOpen(): void {
    if (this.#closed) throw new Error(IMPORT_SESSION_CLOSED);
  }

  close(): void {
    this.#closed = true;
  }

  /** The place of the next item that has no order of its own. */
  nextOrder(kind: LibraryKind): number {
    return this.#inserted[kind];
  }

  addInserted(kind: LibraryKind, count: number): void {
    this.#inserted[kind] += count;
  }
}

function newSessionId(): string {
  return `import_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 12)}`;
}

const openSessions = new Map<string, ProviderLibraryImportSessionState>();

export function registerImportSession(session: ProviderLibraryImportSessionState): void {
  openSessions.set(session.sessionId, session);
}

export function closeImportSession(sessionId: string): void {
  openSessions.get(sessionId)?.close();
  openSessions.delete(sessionId);
}

/** Whoever still holds one of these finds it closed at the next call. */
export function closeImportSessions(of: (session: ProviderLibraryImportSessionState) => boolean): void {
  for (const session of [...openSessions.values()]) if (of(session)) closeImportSession(session.sessionId);
}
