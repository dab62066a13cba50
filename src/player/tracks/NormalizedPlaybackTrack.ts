import type { PlaybackTrack } from './PlaybackTrackGroups';

/** A track with the number by which its player knows it: the kit's own id, or the place in the system player's list. */
export interface NormalizedPlaybackTrack extends PlaybackTrack {
  nativeId: number | string;
}
