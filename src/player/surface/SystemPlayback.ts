import { logger } from '../../core/logging/logger';
import type { Off } from '../../native/off';
import type { SystemPlayer, SystemPlayerEvents } from '../../native/systemPlayer';
import { normalizeVideoMetadata } from '../media/normalizeVideoMetadata';
import { toMilliseconds } from '../media/PlaybackProgress';
import type { SurfaceTrackReport } from '../tracks/mergeTrackReport';
import type { TrackSelection } from '../tracks/resolveTrackSelection';
import {
  applyTrackSelection,
  describeUnsupportedSystemVideoTrack,
  mapSystemVideoTrackMetadata,
  withSystemVideoTrackSelection,
} from './systemVideoTracks';
import type { VideoPlayerProps } from './VideoPlayerProps';

/** What the surface plays and whom it tells. */
export interface SystemPlaybackInput
  extends TrackSelection,
    Pick<VideoPlayerProps, 'onProgress' | 'onPlaceMissing' | 'onVideoLoad' | 'onPlaybackError'> {
  /** Milliseconds of what is recorded; undefined for live television. */
  knownDuration?: number;
  onTracksChange?(report: SurfaceTrackReport): void;
}

/** One source on the system player, and what is reported of it. */
export class SystemPlayback {
  readonly #player: SystemPlayer;
  /** The player may go on telling the time after the end, which would move the position off it. */
  #hasEnded = false;

  constructor(player: SystemPlayer) {
    this.#player = player;
  }

  seek(seconds: number): void {
    this.#hasEnded = false;
    this.#player.currentTime = seconds;
  }

  /** Asks for its input at each event: receivers and choices change while the source plays. */
  report(getInput: () => SystemPlaybackInput): Off {
    const player = this.#player;
    const reportTracks = (lists: Partial<Pick<SystemPlayer, 'audioTracks' | 'subtitleTracks'>>) => {
      const { audioTrackId = 0, textTrackId, onTracksChange } = getInput();
      const { audioTracks, subtitleTracks } = lists;
      onTracksChange?.({
        audioTracks: audioTracks && withSystemVideoTrackSelection(audioTracks, audioTrackId),
        textTracks: subtitleTracks && withSystemVideoTrackSelection(subtitleTracks, textTrackId),
      });
    };
    const subscriptions = [
      player.on('status', ({ status, error }) => {
        if (status === 'readyToPlay') this.#hasEnded = false;
        if (status !== 'error') return;
        const message = error?.message || 'Native playback error';
        logger.warn('[AndroidNativeVideoSurface] Playback error:', message);
        getInput().onPlaybackError?.(message, error?.failure);
      }),
      player.on('sourceLoad', (source) => {
        const unsupported = describeUnsupportedSystemVideoTrack(source.videoTracks);
        if (unsupported) return getInput().onPlaybackError?.(unsupported);
        applyTrackSelection(player, getInput(), source);
        reportTracks(source);
        const { beginning } = source;
        const durationMs = toMilliseconds(player.duration, 'seconds');
        const facts = { ...mapSystemVideoTrackMetadata(source.videoTracks), beginning, durationMs };
        getInput().onVideoLoad?.(normalizeVideoMetadata(facts));
      }),
      player.on('audioTracksChange', (audioTracks) => reportTracks({ audioTracks })),
      player.on('subtitleTracksChange', (subtitleTracks) => reportTracks({ subtitleTracks })),
      player.on('timeUpdate', (time) => this.#reportTime(time, getInput())),
      player.on('placeMissing', ({ wanted, present }) =>
        getInput().onPlaceMissing?.({
          wanted: toMilliseconds(wanted, 'seconds'),
          present: toMilliseconds(present, 'seconds'),
        }),
      ),
      player.on('ended', () => {
        if (player.duration <= 0) return;
        this.#hasEnded = true;
        const duration = toMilliseconds(player.duration, 'seconds');
        getInput().onProgress?.({ currentTime: duration, duration });
      }),
    ];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }

  #reportTime(time: SystemPlayerEvents['timeUpdate'], input: SystemPlaybackInput): void {
    if (this.#hasEnded) return;
    const { duration } = this.#player;
    // What has arrived counts as the length of live television alone.
    const arrived = input.knownDuration ?? toMilliseconds(time.bufferedPosition, 'seconds');
    input.onProgress?.({
      currentTime: toMilliseconds(time.currentTime, 'seconds'),
      duration: duration > 0 ? toMilliseconds(duration, 'seconds') : arrived,
    });
  }
}
