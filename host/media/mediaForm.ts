import type { RelayedMedia } from '../../src/native/mediaRelay';
import { findPackets } from './transport/findPackets';

/** Enough to recognise each form by, wherever its marks begin. */
export const FORM_BYTES = 2048;

/** What the first bytes belong to, whatever the provider calls it; null for a page or another text. */
export function mediaForm(start: Buffer): RelayedMedia['form'] | null {
  const text = start
    .toString('latin1')
    .replace(/^\xef\xbb\xbf/, '')
    .trimStart();
  if (text.startsWith('#EXTM3U')) return 'hls';
  if (text.startsWith('<')) return /<(?:[\w.-]+:)?MPD\b/.test(text) ? 'dash' : null;
  return findPackets(start) < 0 ? 'file' : 'transport-stream';
}
