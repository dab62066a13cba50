import type { EpgProgram, EpgRecord } from '../../library/epgTypes';

const HOUR_MS = 3_600_000;
export const INITIAL_EPG_WINDOW_OVERSCAN_MS = HOUR_MS;

/** The screens start with the guide of so many channels. */
export const INITIAL_CHANNELS = 50;

export interface EpgWindow {
  startMs: number;
  endMs: number;
}

/** What the screens get with a finished load; they read all else as they need it. */
export function getInitialEpgWindowBounds(nowMs: number): EpgWindow {
  return {
    startMs: nowMs - 3 * HOUR_MS - INITIAL_EPG_WINDOW_OVERSCAN_MS,
    endMs: nowMs + 24 * HOUR_MS + INITIAL_EPG_WINDOW_OVERSCAN_MS,
  };
}

/** The programmes that overlap the window; the record itself when these are all. */
export function sliceEpgToWindow(record: EpgRecord, { startMs, endMs }: EpgWindow): EpgRecord {
  // A time that is no number makes the comparisons false.
  const isInside = ({ start, end }: EpgProgram) =>
    end > startMs && start < endMs && Number.isFinite(start) && Number.isFinite(end);
  const slice: EpgRecord = Object.create(null);
  let isWhole = true;
  for (const [key, programs] of Object.entries(record)) {
    const kept = programs.filter(isInside);
    if (kept.length < programs.length) isWhole = false;
    if (kept.length > 0) slice[key] = kept.length === programs.length ? programs : kept;
  }
  return isWhole ? record : slice;
}
