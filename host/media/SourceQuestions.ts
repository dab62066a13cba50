import type { RelayedMedia } from '../../src/native/mediaRelay';
import type { VideoSource } from '../../src/native/systemPlayer';
import { HeldAnswers } from './HeldAnswers';
import type { MediaAccess } from './MediaFacts';
import { isGone, Patience } from './Patience';
import { Provider, type ProviderRequest } from './Provider';
import type { ProviderAnswer } from './ProviderAnswer';
import type { ProviderMemory } from './ProviderMemory';
import { SourceConnection } from './SourceConnection';
import type { SourceFailures } from './SourceFailures';

/**
 * Asks for a source and for what it leads to. A film or a stream has one connection, over which one question follows the
 * other; playlists, manifests and what they name are asked for side by side.
 */
export class SourceQuestions {
  readonly #url: URL;
  readonly #memory: ProviderMemory;
  readonly #provider: Provider;
  readonly #patience: Patience;
  readonly #connection: SourceConnection;
  readonly #held = new HeldAnswers();
  #hasPieces = false;
  #unanswered = 0;

  constructor(
    url: URL,
    { headers, duration, addressEnds }: VideoSource,
    memory: ProviderMemory,
    failures: SourceFailures,
  ) {
    this.#url = url;
    this.#memory = memory;
    this.#provider = new Provider(url, memory.closed, headers, Boolean(duration));
    this.#patience = new Patience(failures, addressEnds ? isGone : undefined);
    this.#connection = new SourceConnection(this.#provider, url, this.#patience, memory);
  }

  /** For whoever looks at the source before its player comes. */
  readonly access: MediaAccess = {
    ask: (url, range) => this.#askProvider(url, { range }),
    hold: (url, answer) => this.#held.hold(url, answer),
  };

  /** From now on the player asks, and gets first what was held for it. */
  awaitPlayer({ form, isLive }: Pick<RelayedMedia, 'form' | 'isLive'>): void {
    this.#held.awaitPlayer();
    this.#hasPieces = form === 'hls' || form === 'dash';
    if (isLive || this.#hasPieces) this.#connection.keepNothing();
    // A recording may go on: its end is elsewhere by the next time.
    else if (form === 'file') this.#memory.lastFile.remember(this.#url, this.#connection.ends);
  }

  /** It plays: from now on a film is asked for until its provider is back. */
  noteFirstFrame(): void {
    this.#patience.begin();
  }

  async ask(url: URL, request: ProviderRequest = {}): Promise<ProviderAnswer> {
    const held = request.method === 'HEAD' ? undefined : this.#held.take(url, request.range);
    if (!held) return this.#askProvider(url, request);
    // Node.js keeps a joined signal, and the whole source with it, for as long as somebody listens.
    request.signal?.addEventListener('abort', () => held.close(), { once: true });
    return held;
  }

  /** The size of a file of which nothing is left for the range; otherwise null. */
  endsBefore(url: URL, range: string | undefined): number | null {
    return this.#isOneStream(url) ? this.#connection.endsBefore(range) : null;
  }

  /** Whether the provider has yet to answer one. */
  get isWaiting(): boolean {
    return this.#unanswered > 0;
  }

  end(): void {
    this.#provider.end();
  }

  async #askProvider(url: URL, request: ProviderRequest): Promise<ProviderAnswer> {
    const isOneStream = this.#isOneStream(url) && request.method !== 'HEAD';
    this.#unanswered++;
    try {
      return await (isOneStream ? this.#connection.ask(request) : this.#provider.ask(url, request));
    } finally {
      this.#unanswered--;
    }
  }

  /** Until it has been looked at, every source may be one. */
  #isOneStream({ href }: URL): boolean {
    return href === this.#url.href && !this.#hasPieces;
  }
}
