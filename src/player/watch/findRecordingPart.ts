import type { CatchupPlayback } from '../../library/playback/PlaybackStream';

const MINUTE_MS = 60_000;

/** What an address brings of a recording. */
export interface RecordingPart {
  url: string;
  /** Where in the programme it begins. */
  startMs: number;
  durationMs: number;
}

/** What led to a part. */
export interface PartSearch {
  /** Where playback was before. */
  presentMs?: number;
  /** Where people wanted to go. */
  soughtMs?: number;
  /** Over minutes that the server has lost. */
  leaps: number;
}

/** The address that begins nearest before a place in the programme. Some name the second, others the minute. */
export function findRecordingPart(
  { startMs, endMs }: CatchupPlayback,
  placeMs: number,
  getUrl: (from: number, to: number) => string | null,
): RecordingPart | null {
  const second = Math.floor((startMs + placeMs) / 1000) * 1000;
  const minute = Math.floor(second / MINUTE_MS) * MINUTE_MS;
  // Addresses name the length in minutes.
  const end = Math.ceil(endMs / MINUTE_MS) * MINUTE_MS;
  const url = getUrl(second, end);
  if (!url) return null;
  const from = url === getUrl(minute, end) ? minute : second;
  return { url, startMs: from - startMs, durationMs: endMs - from };
}
