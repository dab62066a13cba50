import type { Readable } from 'node:stream';
import type { MediaFailure, RelayedMedia } from '../../src/native/mediaRelay';

/** An opened source as the converter reads it. It ends when the page closes it or goes, and with the host. */
export interface RelaySource {
  readonly media: RelayedMedia;
  /** Aborted at the end of the source. Whatever reads from it has to end then, too. */
  readonly ended: AbortSignal;
  /**
   * An endless transport stream from its first byte on: what was read to find its tracks, then the rest from the same
   * connection, since many accounts allow but one. Called again, it connects anew. Destroying the stream ends its
   * connection. Rejects with an error that is a `MediaFailure` too.
   */
  stream(): Promise<Readable>;
  /** Lets one process read everything else. Call `end` on it when the process has ended. */
  letIn(): Promise<ProcessAccess>;
  readonly lastFailure: MediaFailure | null;
  /** Tells the page by `lastFailure` what went wrong. */
  fail(failure: MediaFailure): void;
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
  end(): void;
}

/** What the converter needs of the relay. */
export interface RelaySources {
  /** Undefined once the source has ended. */
  source(id: string): RelaySource | undefined;
}
