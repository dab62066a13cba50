import type { PictureWish } from '../playerKit/pictureWork';

/** What to play of a source. Another choice begins anew. */
export interface TrackChoice {
  /** Seconds from the beginning of the source. */
  from: number;
  /** Numbers of tracks. */
  audio: number;
  subtitles: number | null;
  /** For the converter. */
  pictures?: PictureWish;
}

/** One way of playing a file or a stream, from its beginning to its end. */
export interface PlainPlayback {
  /** Seconds from the beginning of the source. */
  readonly position: number;
  /** Ends when the element has what it needs to go on from there. */
  start(choice: TrackChoice): void | Promise<void>;
  /** The element may keep what it has until it gets something else. */
  end(): void;
}
