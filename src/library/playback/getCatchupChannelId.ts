import type { PlaybackStream } from './PlaybackStream';

/**
 * The channel whose past programme the stream shows. One that is played again from the watched items has no record of
 * its programme any more; its id still begins with the channel's.
 */
export function getCatchupChannelId(stream: Pick<PlaybackStream, 'id' | 'catchup'>): string | undefined {
  const end = stream.id.indexOf('_catchup_');
  return stream.catchup?.channelId || (end > 0 ? stream.id.slice(0, end) : undefined);
}
