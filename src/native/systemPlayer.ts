import type { MissingPlace } from './media/MediaFeed';
import type { MediaFailure } from './media/mediaFailures';
import type { Off } from './off';

/** Something to play, as the provider offers it. */
export interface VideoSource {
  url: string;
  contentType: 'hls' | 'dash' | 'smooth' | 'progressive' | 'auto';
  /** Sent with every request that the source leads to. */
  headers?: Record<string, string>;
  /**
   * Of what is recorded: its seconds, as the guide has them, or 0 where nobody knows. Live television has none. The two
   * cannot be told apart where a server sends a recording from one end to the other, without a length.
   */
  duration?: number;
  /** The address can be opened for some seconds or hours: one that leads nowhere any more never will again. */
  addressEnds?: boolean;
}

export interface MediaTrack {
  id?: string;
  language?: string | null;
  label?: string | null;
  name?: string | null;
}

export interface VideoTrack {
  /** False: this device cannot decode it. */
  supported?: boolean;
  size?: { width: number; height: number };
  frameRate?: number | null;
  averageBitrate?: number | null;
  peakBitrate?: number | null;
  bitrate?: number | null;
  mimeType?: string | null;
}

export interface SystemPlayerEvents {
  status: {
    status: 'loading' | 'readyToPlay' | 'error';
    /** Other devices have players of their own, which give a message alone. */
    error?: { message: string; failure?: MediaFailure };
  };
  sourceLoad: {
    videoTracks: VideoTrack[];
    audioTracks: MediaTrack[];
    subtitleTracks: MediaTrack[];
    /** Of what its server sends from one end to the other: two addresses with the same one bring the same. */
    beginning?: string;
  };
  audioTracksChange: MediaTrack[];
  subtitleTracksChange: MediaTrack[];
  /** Seconds. None come while playback waits for data. */
  timeUpdate: { currentTime: number; bufferedPosition: number };
  /**
   * Seconds. The server sends the recording from one end to the other, and the wanted place is not there: playback goes
   * on at the present one.
   */
  placeMissing: MissingPlace;
  ended: undefined;
}

/** The device's own player. For each source: `sourceLoad`, "readyToPlay", the first frame, then time updates. */
export interface SystemPlayer {
  loop: boolean;
  preservesPitch: boolean;
  rate: number;
  playsInBackground: boolean;
  showsNowPlaying: boolean;
  timeUpdateSeconds: number;
  buffer: { forwardSeconds: number; minimumSeconds: number; timeOverSize: boolean };
  /** Seconds from the start of the item; setting it seeks. */
  currentTime: number;
  /** Null: off. */
  audioTrack: MediaTrack | null;
  subtitleTrack: MediaTrack | null;
  /** 0 while unknown or live. */
  readonly duration: number;
  readonly audioTracks: MediaTrack[];
  readonly subtitleTracks: MediaTrack[];
  play(): void;
  pause(): void;
  replaceSource(source: VideoSource | null): Promise<void>;
  on<Event extends keyof SystemPlayerEvents>(
    event: Event,
    run: (report: SystemPlayerEvents[Event]) => void,
  ): Off;
}
