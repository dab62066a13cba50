import type { LibraryChannel } from '../libraryTypes';
import type { PlaybackStream } from './PlaybackStream';
import { streamIdentity } from './streamIdentity';

/** Plays the channel live, wherever it was chosen: in a list, a drawer, by zapping or on the way back to live. */
export function channelToPlaybackStream(channel: LibraryChannel): PlaybackStream {
  const { url, logo, playbackLocator } = channel;
  return { ...streamIdentity(channel), type: 'live', url, icon: logo, playbackLocator };
}
