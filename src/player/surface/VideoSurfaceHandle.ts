/** What the host asks of the mounted surface at once, whatever is drawn next. */
export interface VideoSurfaceHandle {
  /** Ends playback; it does not come back in this surface by itself. */
  stop(): void;
  /** Seconds. */
  seek?(position: number): void;
  /** Nothing comes back where the device has no such view; both may reject. */
  enterPictureInPictureMode?(): Promise<void> | undefined;
  presentFullscreenPlayer?(): Promise<void> | undefined;
}
