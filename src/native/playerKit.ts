import { nativeModule } from './nativeModules';
import type { Off } from './off';
import { pageBridge } from './playerKit/pageBridge';
import { hasConverter } from './systemPlayer/hasConverter';

/** An audio or subtitle track. Its id is a whole number among those of its kind. */
export type VLPlayerKitTrack = {
  id: number;
  language?: string;
  title?: string;
  codec?: string;
  dispositionDefault?: boolean;
  selected?: boolean;
};

export interface VLPlayerKitTracks {
  audioTracks?: readonly VLPlayerKitTrack[];
  textTracks?: readonly VLPlayerKitTrack[];
  selectedAudioTrackId?: number | null;
  selectedTextTrackId?: number | null;
  /** "native-fullscreen" for a choice in controls of the kit's own, which come with the rest; there are none here. */
  selectionSource?: string;
  playbackRate?: number;
  audioDelayMs?: number;
  subtitleDelayMs?: number;
}

/** Technical facts of what has been opened. */
export interface VLPlayerKitMedia {
  width?: number;
  height?: number;
  fps?: number;
  bitrate?: number;
  container?: string;
  /** Of what its server sends from one end to the other. */
  beginning?: string;
  videoCodec?: string;
  pixelFormat?: string;
  videoProfile?: string;
  dynamicRange?: string;
  audioCodec?: string;
  audioCodecs?: string[];
  textCodecs?: string[];
  audioChannelCount?: number;
  audioSampleRate?: number;
}

/** Milliseconds; the duration is 0 while unknown or live. */
export interface VLPlayerKitProgress {
  currentTime: number;
  duration: number;
}

export interface VLPlayerKitError {
  error?: string;
}

/** What the kit's view and its module report. */
export interface VLPlayerKitState {
  supportsTimingOffsets?: boolean;
  supportsChapterSelection?: boolean;
  chapterCount?: number;
  currentChapter?: number;
  playbackState?: string;
  positionMs?: number;
  durationMs?: number;
  playbackRate?: number;
  audioDelayMs?: number;
  subtitleDelayMs?: number;
  audioTracks?: readonly Record<string, unknown>[];
  textTracks?: readonly Record<string, unknown>[];
  /** New for each stream. */
  playerSessionGeneration?: number;
  airPlayActive?: boolean;
  airPlayMode?: string;
}

export interface VLPlayerKitPictureInPictureResult {
  ready: boolean;
  outputReady: boolean;
  reason?: string;
  canStartPictureInPicture: boolean;
  pictureInPictureReady: boolean;
  pictureInPictureActive: boolean;
  pictureInPictureSupported: boolean;
  pictureInPictureState?: string;
  pictureInPictureFailureReason?: string;
  failureReason?: string;
}

export interface VLPlayerKitExternalPlaybackHandoff {
  playbackSuppressed: boolean;
  inlineAudioMuted: boolean;
  inputReleased: boolean;
  generation: number;
  positionMs: number;
  paused: boolean;
}

/** The player that decodes what the device cannot. Any of its calls may be missing. */
export interface VLPlayerKitBridge {
  selectVLPlayerKitChapter?(index: number): Promise<boolean>;
  startVLPlayerKitPictureInPicture?(options: object): Promise<VLPlayerKitPictureInPictureResult>;
  stopVLPlayerKitPictureInPicture?(): Promise<VLPlayerKitPictureInPictureResult>;
  getVLPlayerKitState?(): Promise<VLPlayerKitState>;
  pauseVLPlayerKitForExternalPlayback?(): Promise<VLPlayerKitExternalPlaybackHandoff>;
  resumeVLPlayerKitAfterExternalPlayback?(handoff: object): Promise<unknown>;
  teardownVLPlayerKit?(): Promise<unknown>;
  onStateChange?(run: (state: VLPlayerKitState) => void): Off;
}

export const playerKit = nativeModule('playerKit', () => (hasConverter() ? pageBridge : null));
