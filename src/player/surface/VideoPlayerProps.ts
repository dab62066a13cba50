import type { Ref } from 'react';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { MissingPlace } from '../../native/media/MediaFeed';
import type { MediaFailure } from '../../native/media/mediaFailures';
import type { PlaybackProgress } from '../media/PlaybackProgress';
import type { VideoMetadata } from '../media/VideoMetadata';
import type { PlaybackTrackGroups } from '../tracks/PlaybackTrackGroups';
import type { TrackChoice } from '../tracks/resolveTrackSelection';
import type { VideoPlayerHandle } from './VideoPlayerHandle';

export interface TimingOffsets {
  audioDelayMs: number;
  subtitleDelayMs: number;
}

export interface PlaybackChapters {
  /** 0 when the stream has none or the player cannot choose one. */
  chapterCount: number;
  /** -1 while unknown. */
  currentChapter: number;
}

/** The player takes the stream from the playback context; the rest is up to the session. */
export interface VideoPlayerProps extends TrackChoice {
  ref?: Ref<VideoPlayerHandle>;
  /** False: a black box, and playback stops. */
  active?: boolean;
  paused?: boolean;
  /** 0.25 to 4; live streams play at 1. */
  playbackRate?: number;
  /** Where the player can move them; see `onTimingOffsetsSupportChange`. */
  audioDelayMs?: number;
  subtitleDelayMs?: number;
  /** Milliseconds. Each new value is one seek. */
  seekPosition?: number;
  /** In place of the player of the settings. */
  playerTypeOverride?: PlayerType | null;
  allowInternalPlayerOverride?: boolean;
  /** In place of the address of the current stream. */
  streamUrlOverride?: string | null;
  isLive?: boolean;
  /** Milliseconds of a recording, as the guide has them; its server may not tell. */
  knownDuration?: number;
  /** The player kit may send the picture to AirPlay by itself. */
  airPlayEnabled?: boolean;
  onProgress?(progress: PlaybackProgress): void;
  onVideoLoad?(metadata: VideoMetadata): void;
  /**
   * Milliseconds. The server sends the recording from one end to the other, and the wanted place is not there: playback
   * goes on at the present one.
   */
  onPlaceMissing?(places: MissingPlace): void;
  /** The player's own words; empty when it gave none. Those of other devices give nothing but these. */
  onPlaybackError?(message: string, failure?: MediaFailure): void;
  /** Empty groups come first for every stream and player. */
  onTracksChange?(groups: PlaybackTrackGroups): void;
  /** The first picture, or the first sound where there is no picture. */
  onFirstFrame?(): void;
  onSurfaceTouch?(event: unknown): void;
  /** These four come from the player kit alone. */
  onPlaybackRateChange?(rate: number): void;
  onTimingOffsetsChange?(offsets: TimingOffsets): void;
  onTimingOffsetsSupportChange?(isSupported: boolean): void;
  onChaptersChange?(chapters: PlaybackChapters): void;
}
