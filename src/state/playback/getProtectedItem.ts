import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { AdultContentQuestion } from '../libraryAccess/ItemClassifier';

/** What decides whether the stream may be watched. A recording is as protected as its channel. */
export function getProtectedItem(stream: PlaybackStream): AdultContentQuestion {
  const channelId = getCatchupChannelId(stream);
  if (!channelId) return stream;
  return { id: channelId, type: 'live', providerId: stream.providerId, isAdult: stream.isAdult };
}
