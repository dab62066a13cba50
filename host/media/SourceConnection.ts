import { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { FileEnds } from './file/FileEnds';
import { MediaError } from './MediaError';
import type { Patience } from './Patience';
import type { Provider, ProviderRequest } from './Provider';
import { ProviderAnswer } from './ProviderAnswer';
import type { ProviderMemory } from './ProviderMemory';

/** What other servers say to it. */
const ONE_TOO_MANY = 403;
/** In which a notice has come in place of a channel. */
const AT_ONCE_MS = 3_000;

/**
 * Asks for what lies at a source's own address, one question at a time. Players ask for a new place in a file before
 * they let go of the old one, and many accounts allow one connection.
 */
export class SourceConnection {
  readonly #provider: Provider;
  readonly #url: URL;
  readonly #patience: Patience;
  readonly #memory: ProviderMemory;
  #last = new AbortController();
  /** For good: a player may use up what it has first, and then ask again. */
  #hasLost = false;
  #keepsEnds = true;
  #ends: FileEnds | null;

  constructor(provider: Provider, url: URL, patience: Patience, memory: ProviderMemory) {
    this.#provider = provider;
    this.#url = url;
    this.#patience = patience;
    this.#memory = memory;
    this.#ends = memory.lastFile.endsOf(url);
  }

  /** Null for what is no file, or cannot be had in parts. */
  get ends(): FileEnds | null {
    return this.#ends;
  }

  /** What is live begins anew each time, and so do playlists, even if their server sends them like files. */
  keepNothing(): void {
    this.#keepsEnds = false;
    this.#ends = null;
  }

  /** Where a file has nothing more, whoever reads on is told so without asking. */
  endsBefore(range: string | undefined): number | null {
    const { size = Number.POSITIVE_INFINITY } = this.#ends ?? {};
    return (readRange(range)?.from ?? 0) >= size ? size : null;
  }

  async ask({ range, signal }: ProviderRequest = {}): Promise<ProviderAnswer> {
    const kept = this.#askEnds(range);
    if (kept) return kept;
    this.#last.abort();
    this.#last = new AbortController();
    const wanted = AbortSignal.any([this.#last.signal, ...(signal ? [signal] : [])]);
    const answer = await this.#askProvider(range, wanted);
    const { size, takesRanges, offset, length } = answer.facts;
    if (this.#keepsEnds && size && takesRanges) {
      if (this.#ends?.size !== size) this.#ends = new FileEnds(size);
      answer.keepIn(this.#ends);
      const end = length === null ? (readRange(range)?.to ?? size) : offset + length;
      answer.goOnWith((from, closed) =>
        this.#askForRest(
          from,
          `bytes=${from}-${end < size ? end - 1 : ''}`,
          AbortSignal.any([wanted, closed]),
        ),
      );
    }
    return answer;
  }

  async #askProvider(
    range: string | undefined,
    signal: AbortSignal,
    broken?: MediaError,
  ): Promise<ProviderAnswer> {
    const question = async (untilSilent: AbortSignal) => {
      this.#hasLost ||= this.#memory.rivals.haveWon(this.#url);
      if (this.#hasLost) throw new MediaError('taken', ONE_TOO_MANY);
      return this.#provider.ask(this.#url, { range, signal: untilSilent });
    };
    const answer = await this.#patience.ask(question, signal, broken);
    const start = performance.now();
    const notice = this.#memory.notices.sizeAt(this.#url);
    if (notice && (await answer.isNoLonger(notice, wait(AT_ONCE_MS, undefined, { ref: false }))))
      throw new MediaError('notice');
    answer.onEnd((isWhole, bytes) => {
      const kind = this.#keepsEnds ? 'film' : 'live';
      const passedMs = performance.now() - start;
      if (isWhole && kind === 'live' && passedMs < AT_ONCE_MS) this.#memory.notices.note(this.#url, bytes);
      if (!isWhole || kind === 'live') this.#memory.rivals.noteCut(this.#url, kind, passedMs);
    });
    return answer;
  }

  async #askForRest(from: number, range: string, signal: AbortSignal): Promise<ProviderAnswer> {
    const broken = new MediaError('unreachable');
    const rest = await this.#askProvider(range, signal, broken);
    if (rest.facts.offset === from) return rest;
    rest.close();
    throw broken;
  }

  #askEnds(range: string | undefined): ProviderAnswer | null {
    const wanted = readRange(range);
    if (!wanted || !this.#ends) return null;
    const { size } = this.#ends;
    const bytes = this.#ends.read(wanted.from, Math.min(wanted.to, size));
    if (!bytes) return null;
    const facts = {
      status: 206,
      url: this.#url,
      offset: wanted.from,
      length: bytes.length,
      size,
      takesRanges: true,
    };
    return new ProviderAnswer(Readable.from([bytes]), facts, new AbortController());
  }
}

/** Of "bytes=FROM-" and "bytes=FROM-LAST"; null for everything else. */
function readRange(range = ''): { from: number; to: number } | null {
  const [, from, last] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  return from === undefined
    ? null
    : { from: Number(from), to: last ? Number(last) + 1 : Number.POSITIVE_INFINITY };
}
