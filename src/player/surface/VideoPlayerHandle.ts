import type { VLPlayerKitPictureInPictureResult, VLPlayerKitState } from '../../native/playerKit';
import type { NativeStopScope } from '../external/runVideoPlayerNativeStopTeardown';

/** What the session can ask of the mounted player. Nothing here throws or rejects. */
export interface VideoPlayerHandle {
  /** Stops at once. Nothing plays until the stream, its address or the preferred player changes. */
  stop(): boolean;
  /**
   * The same, and waits until the players behind the surface are released, which Apple devices have. With
   * `markStopped` false a new surface may play the stream again.
   */
  stopAsync(markStopped?: boolean, scope?: NativeStopScope): Promise<boolean>;
  /** Milliseconds. */
  seek(positionMs: number): void;
  /** False when the stream is live or the player knows no chapters. */
  selectChapter(index: number): Promise<boolean>;
  enterPictureInPicture(): boolean;
  enterPictureInPictureAsync(): Promise<boolean>;
  presentFullscreenPlayer(): boolean;
  presentFullscreenPlayerAsync(): Promise<boolean>;
  presentExternalPlaybackPicker(): boolean;
  presentExternalPlaybackPickerAsync(): Promise<boolean>;
  /** Picture-in-picture of the player kit. */
  startDirectPictureInPicturePreview(): Promise<VLPlayerKitPictureInPictureResult>;
  stopDirectPictureInPicturePreview(): Promise<VLPlayerKitPictureInPictureResult>;
  getDirectPictureInPictureState(): Promise<VLPlayerKitState>;
}
