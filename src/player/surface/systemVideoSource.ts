import type { SystemPlayer, VideoSource } from '../../native/systemPlayer';

/** The first match counts; all other sources the player has to recognise itself. */
const CONTENT_TYPES: readonly [RegExp, VideoSource['contentType']][] = [
  [/[./]m3u8/, 'hls'],
  [/\.mpd$|\/mpd/, 'dash'],
  [/\.ism\/manifest/, 'smooth'],
  [/\.mp4$/, 'progressive'],
];

export function buildAndroidSystemVideoSource(url: string, userAgent: string): VideoSource {
  const address = url.toLowerCase().replace(/[?#].*$/s, '');
  const contentType = CONTENT_TYPES.find(([pattern]) => pattern.test(address))?.[1] ?? 'auto';
  return { url, contentType, headers: userAgent ? { 'User-Agent': userAgent } : undefined };
}

const MINIMUM_BUFFER_MS = 2500;

export function buildAndroidSystemVideoBufferOptions(bufferSizeMb: number): SystemPlayer['buffer'] {
  // The largest setting is taken as milliseconds, and so buffers as little as the smallest.
  const forwardMs = bufferSizeMb > 100 ? 2 * bufferSizeMb : 200 * bufferSizeMb;
  return {
    forwardSeconds: Math.max(forwardMs, MINIMUM_BUFFER_MS) / 1000,
    minimumSeconds: MINIMUM_BUFFER_MS / 1000,
    timeOverSize: true,
  };
}
