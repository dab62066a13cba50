export const MIN_BUFFER_SIZE_MB = 8;
export const MAX_BUFFER_SIZE_MB = 128;
export const DEFAULT_BUFFER_SIZE_MB = 32;

export const MIN_OVERLAY_AUTO_HIDE_SECONDS = 1;
export const MAX_OVERLAY_AUTO_HIDE_SECONDS = 10;
export const DEFAULT_OVERLAY_AUTO_HIDE_SECONDS = 6;
export const OVERLAY_AUTO_HIDE_SECONDS_OPTIONS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10] as const;

export type VideoUpscaling = 'default' | 'high-quality';

function toWholeNumber(value: unknown, min: number, max: number, fallback: number): number {
  const number = typeof value === 'string' ? Number.parseInt(value, 10) : value;
  if (typeof number !== 'number' || !Number.isFinite(number)) return fallback;
  return Math.min(max, Math.max(min, Math.round(number)));
}

export function normalizeBufferSizeMb(value: unknown): number {
  return toWholeNumber(value, MIN_BUFFER_SIZE_MB, MAX_BUFFER_SIZE_MB, DEFAULT_BUFFER_SIZE_MB);
}

export function normalizeOverlayAutoHideSeconds(value: unknown): number {
  return toWholeNumber(
    value,
    MIN_OVERLAY_AUTO_HIDE_SECONDS,
    MAX_OVERLAY_AUTO_HIDE_SECONDS,
    DEFAULT_OVERLAY_AUTO_HIDE_SECONDS,
  );
}

export function normalizeVideoUpscaling(value: unknown): VideoUpscaling {
  return value === 'high-quality' ? value : 'default';
}
