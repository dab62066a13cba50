import { Readable } from 'node:stream';
import type { RelayedMedia } from '../../src/native/mediaRelay';
import type { Cue } from '../../src/native/playerKit/ConvertedItem';
import type { VideoSource } from '../../src/native/systemPlayer';
import type { ConverterDoor } from './ConverterDoor';
import { PieceQuestions } from './hls/PieceQuestions';
import type { Pictures } from './hls/picturesOf';
import { readSideTexts } from './hls/readSideTexts';
import { lookAtMedia } from './lookAtMedia';
import { MediaError } from './MediaError';
import type { ProviderMemory } from './ProviderMemory';
import { ReaderPace } from './ReaderPace';
import type { PipedStream, ProcessAccess, RelaySource } from './RelaySource';
import { readWebAddress } from './readWebAddress';
import { SourceFailures } from './SourceFailures';
import { SourceLinks } from './SourceLinks';
import { SourceQuestions } from './SourceQuestions';
import { LastingReel } from './transport/LastingReel';
import { SeekableRecording } from './transport/SeekableRecording';
import type { TransportReader } from './transport/TransportReader';
import { withoutLastPicture } from './transport/withoutLastPicture';

/** One source, and all that is open for it. */
export class RelayedSource implements RelaySource {
  readonly url: URL;
  readonly links = new SourceLinks();
  readonly failures = new SourceFailures();
  readonly questions: SourceQuestions;
  readonly pieces: PieceQuestions;
  /** Of what reads through the door. */
  readonly converterPace = new ReaderPace();
  /** Null for all that is no transport stream. */
  transport: TransportReader | null = null;
  readonly #end = new AbortController();
  readonly #door: ConverterDoor;
  readonly #memory: ProviderMemory;
  readonly #knownDuration: number | undefined;
  #media: RelayedMedia | null = null;
  #sideTexts: readonly (URL | null)[] = [];
  #name = '';

  constructor(source: VideoSource, door: ConverterDoor, memory: ProviderMemory) {
    const address = readWebAddress(source.url);
    if (!address) throw new MediaError('noMedia');
    this.url = address;
    this.questions = new SourceQuestions(address, source, memory, this.failures);
    this.pieces = new PieceQuestions((url, request) => this.questions.ask(url, request), this.failures);
    this.#door = door;
    this.#memory = memory;
    this.#knownDuration = source.duration;
  }

  /** Looks at the source. The page finds it in the folder from then on. */
  async open(id: string, folder: string): Promise<RelayedMedia> {
    const {
      ending,
      scale,
      sideTexts = [],
      ...facts
    } = await lookAtMedia(this.url, this.questions.access, this.#knownDuration);
    const isChannel = this.#knownDuration === undefined;
    if (isChannel && facts.form === 'hls' && !facts.isLive)
      this.#memory.notices.refuseSecond(this.url, facts.duration);
    if (scale)
      this.transport = new SeekableRecording(scale, (range, signal) =>
        this.questions.ask(this.url, { range, signal }),
      );
    else if (facts.form === 'transport-stream')
      this.transport = new LastingReel(() => this.questions.ask(this.url), Boolean(facts.comesOnce));
    this.#sideTexts = sideTexts;
    this.#name = this.links.nameOf(this.url, ending);
    this.#media = { id, address: folder + this.#name, ...facts };
    this.questions.awaitPlayer(facts);
    return this.#media;
  }

  get media(): RelayedMedia {
    if (!this.#media) throw new Error('The source is not open yet');
    return this.#media;
  }

  async describe(): Promise<RelayedMedia> {
    const isDescribed = this.media.videoTracks.every(({ width }) => width);
    if (!this.transport || isDescribed) return this.media;
    const videoTracks = await this.transport.describePictures();
    this.#media = { ...this.media, videoTracks };
    return this.#media;
  }

  get isWaiting(): boolean {
    return this.transport?.isWaiting || this.questions.isWaiting || this.converterPace.isWaiting;
  }

  get ended(): AbortSignal {
    return this.#end.signal;
  }

  async stream(from = 0, signal?: AbortSignal): Promise<PipedStream> {
    if (!this.transport) {
      const answer = await this.questions.ask(this.url);
      return pipe(answer, from, () => answer.close());
    }
    const end = new AbortController();
    const reading = await this.transport.read(
      from,
      AbortSignal.any([end.signal, ...(signal ? [signal] : [])]),
    );
    return pipe(withoutLastPicture(reading.packets), reading.from, () => end.abort());
  }

  readSideTexts(track: number, pictures: Pictures, signal: AbortSignal): AsyncIterable<Cue> | null {
    const url = this.#sideTexts[track];
    const ask = (to: URL, range?: string) => this.questions.ask(to, { range, signal });
    return url ? readSideTexts(url, ask, pictures, signal) : null;
  }

  letIn(): Promise<ProcessAccess> {
    return this.#door.letIn(this, this.#name);
  }

  noteFirstFrame(): void {
    this.pieces.noteFirstFrame();
    // One live stream is opened again where it breaks off.
    if (!this.media.isLive) this.questions.noteFirstFrame();
  }

  end(): void {
    this.#end.abort();
    this.questions.end();
  }
}

const pipe = (pieces: AsyncIterable<Buffer>, from: number, close: () => void): PipedStream =>
  Object.assign(Readable.from(pieces, { objectMode: false }).once('close', close), { from });
