/** Milliseconds; 0 while unknown. */
export interface PlaybackProgress {
  currentTime: number;
  /** Of a live stream: how far it is buffered. */
  duration: number;
}
