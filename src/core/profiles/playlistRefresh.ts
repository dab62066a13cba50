/*
 * Turns stored texts into a refresh time and an interval, and computes the wait in milliseconds
 * from numbers and a current time that the caller passes in. Nothing here reads storage or starts
 * a timer.
 */
import { PLAYLIST_LAST_REFRESH_STORAGE_KEY_PREFIX } from '../storage/storageKeys';

export const DEFAULT_PLAYLIST_UPDATE_INTERVAL_HOURS = 24;
export const MIN_PLAYLIST_UPDATE_INTERVAL_HOURS = 1;

const HOUR_MS = 3_600_000;

export function getPlaylistLastRefreshStorageKey(profileId: string): string {
  return PLAYLIST_LAST_REFRESH_STORAGE_KEY_PREFIX + profileId;
}

/** `null` means never. */
export function parsePlaylistRefreshAtMs(text: string | null | undefined): number | null {
  // A missing value is parsed as empty text, which gives NaN and so ends as null.
  const time = Number.parseInt(text ?? '', 10);
  return Number.isFinite(time) && time > 0 ? time : null;
}

/** Takes the stored text or a number of hours. */
export function getPlaylistUpdateIntervalMs(value: string | number | null | undefined): number {
  const hours = typeof value === 'number' ? value : Number.parseInt(value ?? '', 10);
  const isUsable = Number.isFinite(hours) && hours >= MIN_PLAYLIST_UPDATE_INTERVAL_HOURS;
  // Values below the minimum get the default, not the minimum: 0.5 becomes 24 hours, while 2.9
  // becomes 2.
  return (isUsable ? Math.floor(hours) : DEFAULT_PLAYLIST_UPDATE_INTERVAL_HOURS) * HOUR_MS;
}

export interface AutoRefreshInput {
  nowMs: number;
  lastRefreshAtMs: number | null;
  intervalMs: number;
  /** For a profile that was never refreshed. */
  firstRefreshDelayMs?: number;
}

/** The wait until the next refresh; 0 means now. */
export function getPlaylistAutoRefreshDelayMs(input: AutoRefreshInput): number {
  const { nowMs, lastRefreshAtMs, intervalMs, firstRefreshDelayMs = 0 } = input;
  // A lastRefreshAtMs of 0 counts as never, like null. An overdue refresh gives a negative
  // difference, which Math.max turns into 0.
  return Math.max(0, lastRefreshAtMs ? lastRefreshAtMs + intervalMs - nowMs : firstRefreshDelayMs);
}
