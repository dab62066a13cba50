import { logger } from '../../core/logging/logger';
import type { VideoUpscaling } from '../../core/settings/playbackLimits';
import type { VLPlayerKitState, VLPlayerKitTracks } from '../../native/playerKit';
import { StyleSheet, VLPlayerKitView } from '../../ui/ui';
import { deriveVLPlayerKitAirPlayExternalUrl } from '../external/deriveVLPlayerKitAirPlayExternalUrl';
import { normalizePlaybackRate } from '../media/normalizePlaybackRate';
import { normalizeVideoMetadata } from '../media/normalizeVideoMetadata';
import { toMilliseconds } from '../media/PlaybackProgress';
import { normalizeTimingOffsetMs } from './normalizeTimingOffsetMs';
import { useStopPlaybackToken } from './useStopPlaybackToken';
import type { VideoPlayerProps } from './VideoPlayerProps';
import type { VideoSurfaceProps } from './VideoSurfaceProps';

type KitOnly =
  | 'audioDelayMs'
  | 'subtitleDelayMs'
  | 'isLive'
  | 'airPlayEnabled'
  | 'onPlaybackRateChange'
  | 'onTimingOffsetsChange'
  | 'onTimingOffsetsSupportChange'
  | 'onChaptersChange';

interface VLPlayerSurfaceProps extends VideoSurfaceProps, Pick<VideoPlayerProps, KitOnly> {
  hardwareAcceleration: boolean;
  videoUpscaling: VideoUpscaling;
}

/** The player kit, for what the device cannot decode. */
export function VLPlayerSurface({ ref, ...props }: VLPlayerSurfaceProps) {
  const stoppable = useStopPlaybackToken(ref);

  function reportTracks(report: VLPlayerKitTracks): void {
    const { playbackRate, audioDelayMs, subtitleDelayMs, audioTracks = [], textTracks = [] } = report;
    if (report.selectionSource === 'native-fullscreen') {
      if (playbackRate !== undefined) props.onPlaybackRateChange?.(normalizePlaybackRate(playbackRate));
      if (audioDelayMs !== undefined && subtitleDelayMs !== undefined)
        props.onTimingOffsetsChange?.({
          audioDelayMs: normalizeTimingOffsetMs(audioDelayMs),
          subtitleDelayMs: normalizeTimingOffsetMs(subtitleDelayMs),
        });
    }
    props.onTracksChange({ ...report, audioTracks, textTracks });
  }

  function reportState(state: VLPlayerKitState): void {
    const { supportsChapterSelection, chapterCount = 0, currentChapter = -1 } = state;
    props.onTimingOffsetsSupportChange?.(state.supportsTimingOffsets === true);
    props.onChaptersChange?.({ chapterCount: supportsChapterSelection ? chapterCount : 0, currentChapter });
  }

  return (
    <VLPlayerKitView
      {...stoppable}
      streamUrl={props.streamUrl}
      userAgent={props.userAgent}
      paused={props.paused}
      playbackRate={normalizePlaybackRate(props.playbackRate)}
      audioDelayMs={normalizeTimingOffsetMs(props.audioDelayMs)}
      subtitleDelayMs={normalizeTimingOffsetMs(props.subtitleDelayMs)}
      airPlayEnabled={props.airPlayEnabled}
      externalPlaybackUrl={
        props.airPlayEnabled ? deriveVLPlayerKitAirPlayExternalUrl(props.streamUrl) : undefined
      }
      lowLatencyLive={props.isLive}
      knownDuration={props.knownDuration}
      addressEnds={props.addressEnds}
      hardwareAcceleration={props.hardwareAcceleration}
      videoUpscaling={props.videoUpscaling}
      bufferSizeMb={props.bufferSize}
      seekPosition={props.seekPosition}
      selectedAudioTrackId={props.audioTrackId}
      selectedTextTrackId={props.textTrackId}
      onTouchStart={props.onSurfaceTouch}
      onVLPlayerKitVideoLoad={(media) => props.onVideoLoad?.(normalizeVideoMetadata(media))}
      onVLPlayerKitVideoError={({ error }, failure) => {
        logger.warn('[VLPlayerKitSurface] Playback error:', error);
        props.onPlaybackError?.(error ?? '', failure);
      }}
      onVLPlayerKitProgress={({ currentTime, duration }) =>
        props.onProgress?.({
          currentTime: toMilliseconds(currentTime, 'milliseconds'),
          duration: toMilliseconds(duration, 'milliseconds'),
        })
      }
      onVLPlayerKitTracksChanged={reportTracks}
      onVLPlayerKitStateChanged={reportState}
      onVLPlayerKitPlaceMissing={props.onPlaceMissing}
      onVLPlayerKitFirstFrame={props.onFirstFrame}
      style={StyleSheet.absoluteFill}
    />
  );
}
