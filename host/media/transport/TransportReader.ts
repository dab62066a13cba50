import type { RelayedVideoTrack } from '../../../src/native/mediaRelay';
import type { ReelReading } from './LiveReel';

/** The way into the transport stream of a source, for one reader after another. */
export interface TransportReader {
  /**
   * Begins at that second, or as near to it as possible. The signal ends the connection of a recording that can be sought
   * in; all others go on over the one that they have.
   */
  read(second: number, signal: AbortSignal): Promise<ReelReading>;
  /** As the stream itself describes them, which only its key pictures do. */
  describePictures(): Promise<RelayedVideoTrack[]>;
  /** Its reader has had all that has come. */
  readonly isWaiting: boolean;
}
