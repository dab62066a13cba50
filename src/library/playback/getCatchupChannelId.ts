import type { PlaybackStream } from './PlaybackStream';
import { readRecordingId } from './readRecordingId';

/** The channel whose past programme the stream shows. */
export function getCatchupChannelId(stream: Pick<PlaybackStream, 'id' | 'catchup'>): string | undefined {
  return stream.catchup?.channelId || readRecordingId(stream.id)?.channelId;
}
