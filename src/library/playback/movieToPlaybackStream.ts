import type { LibraryMovie } from '../libraryTypes';
import type { PlaybackStream } from './PlaybackStream';
import { streamIdentity } from './streamIdentity';

/** Plays the film from its beginning. */
export function movieToPlaybackStream(movie: LibraryMovie): PlaybackStream {
  const { streamUrl, cover, containerExtension, playbackLocator } = movie;
  return {
    ...streamIdentity(movie),
    type: 'vod',
    url: streamUrl,
    direct_source: streamUrl || undefined,
    icon: cover,
    extension: containerExtension,
    playbackLocator,
  };
}
