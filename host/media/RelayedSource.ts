import { Readable } from 'node:stream';
import type { MediaFailure, RelayedMedia } from '../../src/native/mediaRelay';
import type { Cue } from '../../src/native/playerKit/ConvertedItem';
import type { VideoSource } from '../../src/native/systemPlayer';
import type { ClosedConnections } from './ClosedConnections';
import type { ConverterDoor } from './ConverterDoor';
import type { LastFile } from './file/LastFile';
import { HeldAnswers } from './HeldAnswers';
import type { Pictures } from './hls/picturesOf';
import { readSideTexts } from './hls/readSideTexts';
import { lookAtMedia } from './lookAtMedia';
import { MediaError } from './MediaError';
import type { MediaAccess } from './MediaFacts';
import { FORM_BYTES, mediaForm } from './mediaForm';
import type { Notices } from './Notices';
import { Patience } from './Patience';
import { Provider, type ProviderRequest } from './Provider';
import type { ProviderAnswer } from './ProviderAnswer';
import { ReaderPace } from './ReaderPace';
import type { PipedStream, ProcessAccess, RelaySource } from './RelaySource';
import type { Rivals } from './Rivals';
import { readWebAddress } from './readWebAddress';
import { SourceConnection } from './SourceConnection';
import { SourceLinks } from './SourceLinks';
import { LiveReel, type ReelReading } from './transport/LiveReel';
import { openRecording } from './transport/openRecording';
import type { RecordingScale } from './transport/RecordingScale';
import { STEADY_START } from './transport/SteadyClock';
import { steadyPackets } from './transport/steadyPackets';
import { withoutLastPicture } from './transport/withoutLastPicture';

/** Words with which a player asks for the next version of a live playlist. */
const PLAYLIST_QUESTION = /^_HLS_/;

const FAILURE_COUNTS_MS = 30_000;

const LONGEST_NOTICE_SECONDS = 60;

/** Servers lose pieces, and those of live streams go with their time. */
const isGone = (status: number) => status > 0 && status < 500;

/** One source with all that it leads to, by names that say nothing of the provider, and all that is open for it. */
export class RelayedSource implements RelaySource {
  readonly url: URL;
  readonly #provider: Provider;
  readonly #tell = (failure: MediaError | null) => {
    if (failure) this.fail(failure);
    else this.#failure = null;
  };
  readonly #patience: Patience;
  /** With each of the pieces and lists. */
  readonly #patienceWithPieces = new Patience(this.#tell, isGone);
  readonly #connection: SourceConnection;
  /** Of what reads through the door. */
  readonly converterPace = new ReaderPace();
  readonly #held = new HeldAnswers();
  readonly #links = new SourceLinks();
  /** Of those that a server has sent on, by their own addresses. */
  readonly #listPlaces = new Map<string, URL>();
  readonly #end = new AbortController();
  readonly #door: ConverterDoor;
  readonly #lastFile: LastFile;
  readonly #notices: Notices;
  readonly #knownDuration: number | undefined;
  #media: RelayedMedia | null = null;
  #scale: RecordingScale | undefined;
  #sideTexts: readonly (URL | null)[] = [];
  #name = '';
  #reel: Promise<LiveReel> | null = null;
  #openReel: LiveReel | null = null;
  #openQuestions = 0;
  #tellRecording: (recording: LiveReel) => void = () => {};
  /** Who wants to know more of it waits for whoever reads it: it would take another connection. */
  readonly #firstRecording = new Promise<LiveReel>((resolve) => {
    this.#tellRecording = resolve;
  });
  #failure: { at: number; what: MediaFailure } | null = null;

  constructor(
    { url, headers, duration, addressEnds }: VideoSource,
    door: ConverterDoor,
    closed: ClosedConnections,
    rivals: Rivals,
    notices: Notices,
    lastFile: LastFile,
  ) {
    const address = readWebAddress(url);
    if (!address) throw new MediaError('noMedia');
    this.url = address;
    this.#provider = new Provider(address, closed, headers, Boolean(duration));
    this.#patience = new Patience(this.#tell, addressEnds ? isGone : undefined);
    const ends = lastFile.endsOf(address);
    this.#connection = new SourceConnection(this.#provider, address, this.#patience, rivals, notices, ends);
    this.#door = door;
    this.#lastFile = lastFile;
    this.#notices = notices;
    this.#knownDuration = duration;
  }

  /** Looks at the source. The page finds it in the folder from then on. */
  async open(id: string, folder: string): Promise<RelayedMedia> {
    const access: MediaAccess = {
      ask: (url, range) => this.#askProvider(url, { range }),
      hold: (url, answer) => this.#held.hold(url, answer),
    };
    const {
      ending,
      scale,
      sideTexts = [],
      ...facts
    } = await lookAtMedia(this.url, access, this.#knownDuration);
    const isChannel = this.#knownDuration === undefined;
    if (isChannel && facts.form === 'hls' && !facts.isLive) this.#lookForNotice(facts.duration);
    this.#scale = scale;
    this.#sideTexts = sideTexts;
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

  async describe(): Promise<RelayedMedia> {
    const { form, videoTracks } = this.media;
    const isDescribed = videoTracks.every(({ width }) => width);
    if (form !== 'transport-stream' || isDescribed) return this.media;
    const reel = await (this.#scale ? this.#firstRecording : this.reel());
    const pictures = await reel.describePictures();
    this.#media = { ...this.media, videoTracks: pictures };
    return this.#media;
  }

  get isWaiting(): boolean {
    const isReelWaiting = this.#openReel?.isWaiting === true;
    return isReelWaiting || this.#openQuestions > 0 || this.converterPace.isWaiting;
  }

  get ended(): AbortSignal {
    return this.#end.signal;
  }

  nameOf(url: Pick<URL, 'href'>, ending: string): string {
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

  /** For whoever gives up at the first failure: once it plays, a piece or a list is asked for until its server is back. */
  async askPatiently(url: URL, request: ProviderRequest): Promise<ProviderAnswer> {
    const signal = request.signal ?? this.ended;
    const ask = (range = request.range, broken?: MediaError) =>
      this.#patienceWithPieces.ask(
        (untilSilent) => this.#askWhereItLies(url, { ...request, range, signal: untilSilent }),
        signal,
        broken,
      );
    const answer = await ask();
    const { takesRanges, offset, length, url: place } = answer.facts;
    const hasMoved = place.href !== url.href && mediaForm(await answer.look(FORM_BYTES)) === 'hls';
    if (hasMoved) this.#listPlaces.set(url.href, place);
    if (takesRanges && length !== null)
      answer.goOnWith(async (from) => {
        const broken = new MediaError('unreachable');
        const rest = await ask(`bytes=${from}-${offset + length - 1}`, broken);
        if (rest.facts.offset === from) return rest;
        rest.close();
        throw broken;
      });
    return answer;
  }

  /**
   * Players ask for a list again and again, and servers that send them on to another place count each who comes to the first
   * one as a viewer more. Whoever has paused or was cut off has to begin there all the same.
   */
  async #askWhereItLies(url: URL, request: ProviderRequest): Promise<ProviderAnswer> {
    const place = this.#listPlaces.get(url.href);
    if (place)
      try {
        return await this.ask(place, request);
      } catch {
        // Its server may be gone for good, and the first one know another.
        this.#listPlaces.delete(url.href);
        request.signal?.throwIfAborted();
      }
    return this.ask(url, request);
  }

  /** The size of a file of which nothing is left for the range; otherwise null. */
  endsBefore(url: URL, range: string | undefined): number | null {
    return this.#isOneStream(url) ? this.#connection.endsBefore(range) : null;
  }

  async stream(from = 0, signal?: AbortSignal): Promise<PipedStream> {
    if (this.media.form === 'transport-stream') {
      const end = new AbortController();
      const reading = await this.readTransport(
        from,
        signal ? AbortSignal.any([signal, end.signal]) : end.signal,
      );
      const stream = Readable.from(withoutLastPicture(reading.packets), { objectMode: false });
      return Object.assign(
        stream.once('close', () => end.abort()),
        { from: reading.from },
      );
    }
    const answer = await this.ask(this.url);
    const stream = Readable.from(answer, { objectMode: false });
    return Object.assign(
      stream.once('close', () => answer.close()),
      { from },
    );
  }

  /**
   * A transport stream from a place on, or from as near to it as possible. The signal ends the connection of a
   * recording that can be sought in; all others go on over the one that they have.
   */
  async readTransport(place: number, signal: AbortSignal): Promise<ReelReading> {
    if (!this.#scale) return (await this.reel()).read(place);
    const recording = await openRecording(place, this.#scale, (range) =>
      this.ask(this.url, { range, signal }),
    );
    this.#openReel = recording;
    this.#tellRecording(recording);
    return recording.read(place);
  }

  /** Of a transport stream that comes but once. Its connection stays for the next reader, until the source ends. */
  reel(): Promise<LiveReel> {
    const last = this.#reel;
    const next = async () => {
      const reel = await last?.catch(() => null);
      // What is recorded would begin at its beginning again.
      if (reel && (this.media.comesOnce || !reel.hasEnded)) return reel;
      const answer = await this.ask(this.url);
      this.#openReel = this.media.comesOnce
        ? new LiveReel(withoutLastPicture(steadyPackets(answer)), { zero: STEADY_START })
        : new LiveReel(answer);
      return this.#openReel;
    };
    this.#reel = next();
    return this.#reel;
  }

  readSideTexts(track: number, pictures: Pictures, signal: AbortSignal): AsyncIterable<Cue> | null {
    const url = this.#sideTexts[track];
    return url ? readSideTexts(url, (to, range) => this.ask(to, { range, signal }), pictures, signal) : null;
  }

  letIn(): Promise<ProcessAccess> {
    return this.#door.letIn(this, this.#name);
  }

  /** One live stream is opened again where it breaks off. */
  noteFirstFrame(): void {
    this.#patienceWithPieces.begin();
    if (!this.media.isLive) this.#patience.begin();
  }

  /** Players ask again for a while, and what they got over is not why they fail later. */
  get lastFailure(): MediaFailure | null {
    return this.#failure && Date.now() - this.#failure.at < FAILURE_COUNTS_MS ? this.#failure.what : null;
  }

  fail({ code, status }: MediaFailure): void {
    this.#failure = { at: Date.now(), what: { code, ...(status !== undefined && { status }) } };
  }

  #lookForNotice(seconds: number): void {
    if (seconds > LONGEST_NOTICE_SECONDS) return;
    if (this.#notices.sizeAt(this.url) === seconds) throw new MediaError('notice');
    // Players may open it twice before they show anything.
    this.#notices.note(this.url, seconds, seconds * 500);
  }

  async #askProvider(url: URL, request: ProviderRequest): Promise<ProviderAnswer> {
    const isOneStream = this.#isOneStream(url) && request.method !== 'HEAD';
    this.#openQuestions++;
    try {
      return await (isOneStream ? this.#connection.ask(request) : this.#provider.ask(url, request));
    } finally {
      this.#openQuestions--;
    }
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
