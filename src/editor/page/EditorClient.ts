/*
 * Speaks to the television from the browser page: first without a token to be let in, then with
 * one to read and change the library. Every request goes through one function that sets the time
 * limit and turns lost connections into an error of one kind. The client adds the token and
 * translates refused statuses, so callers only need to look at the kind of the error. Changes
 * carry the revision the caller last saw.
 */
import type { LibraryEditorRow, LibraryEditorScope } from '../../library/editor/libraryEditorTypes';

export interface EditorRows {
  revision: number;
  rows: LibraryEditorRow[];
  total: number;
  nextOffset: number | null;
}

/** Why a request has come to nothing. */
export class EditorRequestError extends Error {
  /**
   * The first three come from the status of an answer, the last from having no usable answer at
   * all.
   */
  constructor(readonly kind: 'ended' | 'conflict' | 'failed' | 'unreachable') {
    super(kind);
  }
}

export const isEnd = (error: unknown) => error instanceof EditorRequestError && error.kind === 'ended';

export type PairingReply =
  | { status: 'pending'; pairingId?: string; code?: string }
  | { status: 'approved'; token: string }
  | { status: 'busy' | 'invalid' | 'ended' | 'denied' };

/** A phone that has left the network may wait for minutes, and with it all that comes after. */
const PATIENCE_MS = 15_000;

interface Reply<T> {
  ok: boolean;
  status: number;
  answer: T;
}

/**
 * A request with a body is a POST, one without is a GET. A refused status is no error here: it
 * comes back with its answer, and the caller decides.
 */
async function send<T>(path: string, token?: string, body?: object): Promise<Reply<T>> {
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), PATIENCE_MS);
  try {
    const reply = await fetch(path, {
      method: body ? 'POST' : 'GET',
      signal: patience.signal,
      headers: {
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(body && { 'Content-Type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
    });
    // The await keeps the reading of the body inside the try. Without it the timer would be
    // cleared as soon as the headers are there, and a body that stalls would be waited for without
    // end. An answer that is not JSON also counts as unreachable.
    return { ok: reply.ok, status: reply.status, answer: await reply.json() };
  } catch {
    throw new EditorRequestError('unreachable');
  } finally {
    clearTimeout(timer);
  }
}

export async function askForApproval(clientNonce: string): Promise<PairingReply> {
  // The HTTP status is not looked at, as the answer names its own status, a refusal included.
  return (await send<PairingReply>('/pair', undefined, { clientNonce })).answer;
}

export async function pollApproval(pairingId: string, clientNonce: string): Promise<PairingReply> {
  return (await send<PairingReply>('/pair/status', undefined, { pairingId, clientNonce })).answer;
}

/**
 * Statuses that are not listed, such as 503, become 'failed'.
 */
const KIND_OF_STATUS: Record<number, EditorRequestError['kind']> = {
  403: 'ended',
  410: 'ended',
  409: 'conflict',
};

/** The television's library, for as long as it lets this browser in. */
export class EditorClient {
  readonly #token: string;

  constructor(token: string) {
    this.#token = token;
  }

  readProviders(): Promise<{ providers: { id: string; title: string }[] }> {
    return this.#ask('/api/providers');
  }

  async readRevision(): Promise<number> {
    return (await this.#ask<{ revision: number }>('/api/revision')).revision;
  }

  readPage(scope: LibraryEditorScope, offset: number, limit: number): Promise<EditorRows> {
    // The fields of the scope become parameters of their own: favorites from offset 0 with limit
    // 50 gives kind=favorites&offset=0&limit=50.
    const query = new URLSearchParams({ ...scope, offset: String(offset), limit: String(limit) });
    return this.#ask(`/api/page?${query}`);
  }

  moveBefore(
    scope: LibraryEditorScope,
    targetKey: string,
    beforeKey: string | null,
    expectedRevision: number,
  ): Promise<{ revision: number }> {
    // If the television answers 409, the caller gets a 'conflict' and can read the library again
    // before another try.
    return this.#ask('/api/move', { scope, targetKey, beforeKey, expectedRevision });
  }

  setFavorite(
    scope: LibraryEditorScope,
    targetKey: string,
    favorite: boolean,
    expectedRevision: number,
  ): Promise<{ revision: number }> {
    return this.#ask('/api/favorite', { scope, targetKey, favorite, expectedRevision });
  }

  /** The television answers nothing any more. */
  async stop(): Promise<void> {
    // The empty object makes it a POST. It goes past the check of the status and swallows a lost
    // connection, so stopping never rejects.
    await send('/api/stop', this.#token, {}).catch(() => {});
  }

  async #ask<T>(path: string, body?: object): Promise<T> {
    const { ok, status, answer } = await send<T>(path, this.#token, body);
    if (!ok) throw new EditorRequestError(KIND_OF_STATUS[status] ?? 'failed');
    return answer;
  }
}
