import type { Ref } from 'react';
import type { SurfaceTrackReport } from '../tracks/mergeTrackReport';
import type { TrackSelection } from '../tracks/resolveTrackSelection';
import type { VideoPlayerProps } from './VideoPlayerProps';
import type { VideoSurfaceHandle } from './VideoSurfaceHandle';

type Receivers = 'onProgress' | 'onVideoLoad' | 'onPlaybackError' | 'onFirstFrame' | 'onSurfaceTouch';

/** What the surfaces of both players take. */
export interface VideoSurfaceProps extends TrackSelection, Pick<VideoPlayerProps, Receivers> {
  ref?: Ref<VideoSurfaceHandle>;
  streamUrl: string;
  userAgent: string;
  paused: boolean;
  playbackRate: number;
  /** Megabytes. */
  bufferSize: number;
  /** Milliseconds. Each new value is one seek. */
  seekPosition?: number;
  onTracksChange(report: SurfaceTrackReport): void;
}
