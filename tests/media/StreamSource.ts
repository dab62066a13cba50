import type { IncomingMessage, ServerResponse } from 'node:http';

/** A request for a stream, or for a part that its playlist names. */
export interface StreamExchange {
  request: IncomingMessage;
  response: ServerResponse;
  /** The path below the stream's own address; empty for the stream itself. */
  part: string;
  /** Under which the stream's own address leads to its parts. */
  folder: string;
  /** Seconds on the air since a full minute, so that live pictures show the seconds of the clock on the wall. */
  airTime(): number;
}

/** What lies behind the address of a channel, a film or an episode. */
export interface StreamSource {
  /** It is one stream, however many requests there are for it. */
  isInPieces?: boolean;
  /** Makes its files, if there are any and they are not there yet. */
  prepare?(): Promise<unknown>;
  answer(exchange: StreamExchange): void | Promise<void>;
}
