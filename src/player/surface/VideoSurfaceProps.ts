import type { Ref } from 'react';
import type { SurfaceTrackReport } from '../tracks/mergeTrackReport';
import type { TrackSelection } from '../tracks/resolveTrackSelection';
import type { VideoPlayerProps } from './VideoPlayerProps';
import type { VideoSurfaceHandle } from './VideoSurfaceHandle';

type PassedOn =
  | 'paused'
  | 'playbackRate'
  | 'seekPosition'
  | 'onProgress'
  | 'onPlaceMissing'
  | 'onVideoLoad'
  | 'onPlaybackError'
  | 'onFirstFrame'
  | 'onSurfaceTouch';

/** What the surfaces of both players take. */
export interface VideoSurfaceProps extends TrackSelection, Pick<VideoPlayerProps, PassedOn> {
  ref?: Ref<VideoSurfaceHandle>;
  streamUrl: string;
  userAgent: string;
  /** As in `VideoPlayerProps`, or 0 where nobody knows; undefined for live television alone. */
  knownDuration: number | undefined;
  /** As in `VideoSource`. */
  addressEnds: boolean;
  /** Megabytes. */
  bufferSize: number;
  onTracksChange(report: SurfaceTrackReport): void;
}
