import type { StreamKind } from './playerBackendTable';

/** Guesses from the address alone; the host counts too, so "http://ts.example/1" is taken for a transport stream. */
export function detectStreamKind(url: string): StreamKind {
  const address = url.toLowerCase().replace(/[?#].*$/s, '');
  if (/[./]m3u8/.test(address)) return 'hls';
  if (/\.(mp4|m4v)$|\.mp4\//.test(address)) return 'mp4';
  return /\.ts$|\.ts\/|\/ts/.test(address) ? 'ts' : 'unknown';
}
