import { logger } from '../../core/logging/logger';
import { strataTSPlayerView as StrataTSPlayer } from '../../native/strataTSPlayer';
import { StyleSheet } from '../../ui/ui';
import { normalizeVideoMetadata } from '../media/normalizeVideoMetadata';
import { toMilliseconds } from '../media/PlaybackProgress';
import { useStopPlaybackToken } from './useStopPlaybackToken';
import type { VideoPlayerProps } from './VideoPlayerProps';
import type { VideoSurfaceProps } from './VideoSurfaceProps';

/** An iPhone's own player, for what its player kit has failed on. */
export function AppleAVPlayerSurface({
  ref,
  ...props
}: VideoSurfaceProps & Pick<VideoPlayerProps, 'isLive'>) {
  const stoppable = useStopPlaybackToken(ref);
  if (!StrataTSPlayer) return null;
  return (
    <StrataTSPlayer
      {...stoppable}
      streamUrl={props.streamUrl}
      userAgent={props.userAgent}
      paused={props.paused}
      lowLatencyLive={props.isLive}
      seekPosition={props.seekPosition}
      selectedAudioTrackId={props.audioTrackId}
      selectedTextTrackId={props.textTrackId}
      onTouchStart={props.onSurfaceTouch}
      onStrataSurfaceTap={props.onSurfaceTouch}
      onStrataVideoLoad={(media) => props.onVideoLoad?.(normalizeVideoMetadata(media))}
      onStrataVideoError={({ error }) => {
        logger.warn('[StrataTSPlayerView] Playback error:', error);
        props.onPlaybackError?.(error ?? '');
      }}
      onStrataProgress={({ currentTime, duration }) =>
        props.onProgress?.({
          currentTime: toMilliseconds(currentTime, 'milliseconds'),
          duration: toMilliseconds(duration, 'milliseconds'),
        })
      }
      onStrataTracksChanged={({ audioTracks = [], textTracks = [] }) =>
        props.onTracksChange({ audioTracks, textTracks })
      }
      onStrataFirstFrame={props.onFirstFrame}
      style={StyleSheet.absoluteFill}
    />
  );
}
