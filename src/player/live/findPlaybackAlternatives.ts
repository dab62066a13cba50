import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { normalizeProviderPlaybackLocator } from '../../library/playback/providerPlaybackLocator';
import { playbackAlternativeIdentity } from './playbackAlternativeIdentity';

const MOST = 3;

const kindOf = ({ type }: PlaybackStream) => (type === 'live' || type === 'series' ? type : 'movie');

/** By these two streams are one and the same, whatever they are called. */
function playbackSourceKeys({ url, playbackLocator }: PlaybackStream): string[] {
  const locator = normalizeProviderPlaybackLocator(playbackLocator);
  const parts = locator && Object.values({ ...locator });
  return [...(url ? [url] : []), ...(parts ? [JSON.stringify(parts)] : [])];
}

/** Other streams of the same provider that show the same, in the order of the candidates. */
export function findPlaybackAlternatives(
  current: PlaybackStream,
  candidates: Iterable<PlaybackStream>,
): PlaybackStream[] {
  const identity = playbackAlternativeIdentity(current.name);
  const found: PlaybackStream[] = [];
  if (!identity) return found;
  const seen = new Set(playbackSourceKeys(current));
  for (const candidate of candidates) {
    const keys = playbackSourceKeys(candidate);
    const isOther =
      candidate.id !== current.id &&
      kindOf(candidate) === kindOf(current) &&
      (candidate.providerId ?? '') === (current.providerId ?? '') &&
      keys.length > 0 &&
      !keys.some((key) => seen.has(key)) &&
      playbackAlternativeIdentity(candidate.name) === identity;
    if (!isOther) continue;
    for (const key of keys) seen.add(key);
    found.push(candidate);
    if (found.length === MOST) break;
  }
  return found;
}
