/** Milliseconds; 0 while unknown. */
export interface PlaybackProgress {
  currentTime: number;
  /** Of a live stream: how far it is buffered. */
  duration: number;
}

export function toMilliseconds(value: unknown, unit: 'seconds' | 'milliseconds'): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0;
  return unit === 'seconds' ? value * 1000 : value;
}
