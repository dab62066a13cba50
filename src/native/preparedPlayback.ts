import { nativeModule } from './nativeModules';
import type { Off } from './off';
import type { VLPlayerKitExternalPlaybackHandoff } from './playerKit';

/** How the device plays a stream that it has prepared for another screen. Times are milliseconds of the source. */
export interface PreparedPlayback {
  status: string;
  sessionId?: string;
  absolutePositionMs?: number;
  relativePositionMs?: number;
  originalDurationMs?: number;
  paused?: boolean;
  /** What people asked for last: "paused" or to play. */
  desiredTransportIntent?: string;
  isPlaybackLikelyToKeepUp?: boolean;
}

/** A change of that playback, or of its preparation. */
export interface PreparedPlaybackEvent extends PreparedPlayback {
  requestToken?: string;
  /** Percent. */
  preparationProgress?: number;
  resumePositionMs?: number;
  reason?: string;
  restoreRequestId?: string;
}

/** A stream that is ready to be played on another screen. */
export interface PreparedStream {
  sessionId: string;
  /** The prepared form begins here. */
  actualStartPositionMs?: number;
}

interface PreparedPlaybackModule<Stream extends PreparedStream> {
  /** Rejects with a `code` that names the reason. */
  prepare(options: object): Promise<Stream>;
  seek(sessionId: string, positionMs: number): Promise<PreparedPlayback>;
  play(sessionId: string): Promise<PreparedPlayback>;
  pause(sessionId: string): Promise<PreparedPlayback>;
  /** Without a session: all of them. */
  stop(sessionId: string | null): Promise<unknown>;
  addListener(run: (event: PreparedPlaybackEvent) => void): Off;
}

export interface PreparedAirPlayStream extends PreparedStream {
  url: string;
  originalDurationMs?: number;
  audioDownmixed?: boolean;
}

export interface PreparedAirPlayModule extends PreparedPlaybackModule<PreparedAirPlayStream> {
  replace(sessionId: string, options: object): Promise<PreparedPlayback>;
  getState(sessionId: string): Promise<PreparedPlayback>;
}

export interface PreparedPictureInPictureStream extends PreparedStream {
  outputKind?: string;
  subtitleCapability?: string;
  /** Absent: not known yet. */
  selectedTextTrackApplied?: boolean;
}

export interface PreparedPictureInPictureModule
  extends PreparedPlaybackModule<PreparedPictureInPictureStream> {
  start(sessionId: string, inlineHandoff: VLPlayerKitExternalPlaybackHandoff): Promise<PreparedPlayback>;
  replaceSource(
    sessionId: string,
    options: object,
  ): Promise<PreparedPlayback & Omit<PreparedPictureInPictureStream, 'sessionId'>>;
  /** Answers a request to bring the player's screen back. */
  completeRestoreUserInterface?(
    sessionId: string,
    requestToken: string,
    restoreRequestId: string,
    isRestored: boolean,
  ): Promise<unknown>;
}

export const preparedAirPlay = nativeModule('preparedAirPlay', () => null);
export const preparedPictureInPicture = nativeModule('preparedPictureInPicture', () => null);
