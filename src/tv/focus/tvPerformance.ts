import { clock } from '../../native/clock';

/** Focus and list code asks before it reads a clock or reports. Off, so that measuring costs one call. */
export function isTvPerfLoggingEnabled(_requested: boolean): boolean {
  return false;
}

export function logTvPerfMetric(_name: string, _durationMs: number, _details?: object): void {}

/** Only differences of two readings mean something. */
export const nowMs = (): number => clock.monotonicNow();
