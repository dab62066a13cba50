import { Readable } from 'node:stream';
import type { MediaFailure, RelayedMedia } from '../../src/native/mediaRelay';
import type { VideoSource } from '../../src/native/systemPlayer';
import type { ClosedConnections } from './ClosedConnections';
import type { ConverterDoor } from './ConverterDoor';
import type { LastFile } from './file/LastFile';
import { HeldAnswers } from './HeldAnswers';
import { lookAtMedia } from './lookAtMedia';
import { MediaError } from './MediaError';
import { Patience } from './Patience';
import { Provider, type ProviderRequest } from './Provider';
import type { ProviderAnswer } from './ProviderAnswer';
import type { PipedStream, ProcessAccess, RelaySource } from './RelaySource';
import type { Rivals } from './Rivals';
import { readWebAddress } from './readWebAddress';
import { SourceConnection } from './SourceConnection';
import { SourceLinks } from './SourceLinks';
import { LiveReel } from './transport/LiveReel';
import { openRecordingAtEntry } from './transport/openRecording';

/** Words with which a player asks for the next version of a live playlist. */
const PLAYLIST_QUESTION = /^_HLS_/;

const FAILURE_COUNTS_MS = 30_000;

/** One source with all that it leads to, by names that say nothing of the provider, and all that is open for it. */
export class RelayedSource implements RelaySource {
  readonly url: URL;
  readonly #provider: Provider;
  readonly #patience = new Patience((failure) => {
    if (failure) this.fail(failure);
    else this.#failure = null;
  });
  readonly #connection: SourceConnection;
  readonly #held = new HeldAnswers();
  readonly #links = new SourceLinks();
  readonly #end = new AbortController();
  readonly #door: ConverterDoor;
  readonly #lastFile: LastFile;
  #media: RelayedMedia | null = null;
  #name = '';
  #reel: Promise<LiveReel> | null = null;
  #failure: { at: number; what: MediaFailure } | null = null;

  constructor(
    { url, headers }: VideoSource,
    door: ConverterDoor,
    closed: ClosedConnections,
    rivals: Rivals,
    lastFile: LastFile,
  ) {
    const address = readWebAddress(url);
    if (!address) throw new MediaError('noMedia');
    this.url = address;
    this.#provider = new Provider(address, closed, headers);
    const ends = lastFile.endsOf(address);
    this.#connection = new SourceConnection(this.#provider, address, this.#patience, rivals, ends);
    this.#door = door;
    this.#lastFile = lastFile;
  }

  /** Looks at the source. The page finds it in the folder from then on. */
  async open(id: string, folder: string): Promise<RelayedMedia> {
    const { ending, ...facts } = await lookAtMedia(this.url, {
      ask: (url, range) => this.#askProvider(url, { range }),
      hold: (url, answer) => this.#held.hold(url, answer),
    });
    this.#held.awaitPlayer();
    this.#name = this.nameOf(this.url, ending);
    this.#media = { id, address: folder + this.#name, ...facts };
    if (facts.isLive || this.#hasPieces) this.#connection.keepNothing();
    // A recording may go on: its end is elsewhere by the next time.
    else if (facts.form === 'file') this.#lastFile.remember(this.url, this.#connection.ends);
    return this.#media;
  }

  get media(): RelayedMedia {
    if (!this.#media) throw new Error('The source is not open yet');
    return this.#media;
  }

  get ended(): AbortSignal {
    return this.#end.signal;
  }

  nameOf(url: URL, ending: string): string {
    return `${this.#links.numberOf(url)}.${ending}`;
  }

  /** Players put the rest of the way behind it. */
  nameOfFolder(url: URL): string {
    return `${this.#links.numberOf(url)}/`;
  }

  /** Null for what the source did not lead to. */
  find(name: string, query: URLSearchParams): URL | null {
    const url = this.#links.find(name);
    if (url && name.includes('/')) url.search = query.toString();
    else if (url)
      for (const [word, value] of query) if (PLAYLIST_QUESTION.test(word)) url.searchParams.set(word, value);
    return url;
  }

  async ask(url: URL, request: ProviderRequest = {}): Promise<ProviderAnswer> {
    const held = request.method === 'HEAD' ? undefined : this.#held.take(url, request.range);
    if (!held) return this.#askProvider(url, request);
    request.signal?.addEventListener('abort', () => held.close());
    return held;
  }

  /** The size of a file of which nothing is left for the range; otherwise null. */
  endsBefore(url: URL, range: string | undefined): number | null {
    return this.#isOneStream(url) ? this.#connection.endsBefore(range) : null;
  }

  async stream(from = 0, signal?: AbortSignal): Promise<PipedStream> {
    if (!this.media.isLive) return this.#recording(from, signal);
    if (this.media.form === 'transport-stream') {
      const reading = await (await this.reel()).read(from);
      return Object.assign(Readable.from(reading.packets, { objectMode: false }), { from: reading.from });
    }
    const answer = await this.ask(this.url);
    const stream = Readable.from(answer, { objectMode: false });
    return Object.assign(
      stream.once('close', () => answer.close()),
      { from },
    );
  }

  async #recording(place: number, signal?: AbortSignal): Promise<PipedStream> {
    const end = new AbortController();
    const request = { signal: signal ? AbortSignal.any([signal, end.signal]) : end.signal };
    const ask = (range: string) => this.ask(this.url, { range, ...request });
    const { pieces, startsAt } = await openRecordingAtEntry(place, this.media.duration, ask);
    const stream = Readable.from(pieces, { objectMode: false });
    return Object.assign(
      stream.once('close', () => end.abort()),
      { from: startsAt },
    );
  }

  /** Of a live transport stream. Its connection stays for the next reader, until the source ends. */
  reel(): Promise<LiveReel> {
    const last = this.#reel;
    const next = async () => {
      const reel = await last?.catch(() => null);
      return reel && !reel.hasEnded ? reel : new LiveReel(await this.ask(this.url));
    };
    this.#reel = next();
    return this.#reel;
  }

  letIn(): Promise<ProcessAccess> {
    return this.#door.letIn(this, this.#name);
  }

  /** What is live is opened again where it breaks off. */
  noteFirstFrame(): void {
    if (!this.media.isLive) this.#patience.begin();
  }

  /** Players ask again for a while, and what they got over is not why they fail later. */
  get lastFailure(): MediaFailure | null {
    return this.#failure && Date.now() - this.#failure.at < FAILURE_COUNTS_MS ? this.#failure.what : null;
  }

  fail({ code, status }: MediaFailure): void {
    this.#failure = { at: Date.now(), what: { code, ...(status !== undefined && { status }) } };
  }

  #askProvider(url: URL, request: ProviderRequest): Promise<ProviderAnswer> {
    const isOneStream = this.#isOneStream(url) && request.method !== 'HEAD';
    return isOneStream ? this.#connection.ask(request) : this.#provider.ask(url, request);
  }

  /** Not so playlists and manifests, which players ask for again and again, beside the pieces. */
  #isOneStream({ href }: URL): boolean {
    return href === this.url.href && !this.#hasPieces;
  }

  get #hasPieces(): boolean {
    return this.#media?.form === 'hls' || this.#media?.form === 'dash';
  }

  end(): void {
    this.#end.abort();
    this.#provider.end();
  }
}
