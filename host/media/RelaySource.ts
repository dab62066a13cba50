import type { Readable } from 'node:stream';
import type { RelayedMedia } from '../../src/native/mediaRelay';
import type { Cue } from '../../src/native/playerKit/ConvertedItem';
import type { PieceTimes } from './hls/PieceTimes';
import type { Pictures } from './hls/picturesOf';
import type { SourceFailures } from './SourceFailures';

/** `from` is the second at which it begins. */
export type PipedStream = Readable & { readonly from: number };

/** An opened source as the converter reads it. It ends when the page closes it or goes, and with the host. */
export interface RelaySource {
  readonly media: RelayedMedia;
  /** The same with the description of its picture, which may come seconds after all else. */
  describe(): Promise<RelayedMedia>;
  /** Somebody waits for what the provider has not sent yet. */
  readonly isWaiting: boolean;
  /** Aborted at the end of the source. Whatever reads from it has to end then, too. */
  readonly ended: AbortSignal;
  /**
   * An endless stream, or a recorded transport stream from shortly before a place in it to its end. What was read to
   * find the tracks of an endless one comes from the same connection, since many accounts allow but one. That of a
   * transport stream goes on for the next reader, who begins where the last one was: at or before the second that is
   * asked for. For others, destroying the stream ends the connection. Rejects with an error that is a `MediaFailure`
   * too.
   */
  stream(from?: number, signal?: AbortSignal): Promise<PipedStream>;
  /** Subtitles that lie beside the pieces of a playlist, by the number of their track; null for others. */
  readSideTexts(track: number, pictures: Pictures, signal: AbortSignal): AsyncIterable<Cue> | null;
  /** Lets one process read everything else. Call `end` on it when the process has ended. */
  letIn(): Promise<ProcessAccess>;
  /** Of which the page is told. */
  readonly failures: SourceFailures;
}

/**
 * How a process reads a source. Everybody on this computer can read a command line but not an environment, so the
 * address is worth nothing without the latter. With it, whatever address the process opens is asked of the relay,
 * which opens none but those that the source leads to.
 */
export interface ProcessAccess {
  /** For the command line: "http://relay/1.mkv". The protocols http and tcp suffice. */
  readonly address: string;
  /** To be added to the environment of the process. */
  readonly environment: Readonly<Record<string, string>>;
  /** Of the pieces that it reads, where there are any. */
  readonly times: PieceTimes;
  end(): void;
}

/** What the converter needs of the relay. */
export interface RelaySources {
  /** Undefined once the source has ended. */
  source(id: string): RelaySource | undefined;
}
