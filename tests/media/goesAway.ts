import type { StreamSource } from './StreamSource';

/** So long after somebody has begun to watch. */
const LEAVES_AFTER_MS = 8_000;
/** Whoever comes after that watches anew. */
const NEXT_VIEWER_MS = 60_000;

/**
 * Its connection dies without a word after some seconds, as when a router gets a new address. Whoever asks anew gets the
 * rest.
 */
export function fallsSilent(source: StreamSource): StreamSource {
  let lastAsked = Number.NEGATIVE_INFINITY;
  return {
    ...source,
    answer(exchange) {
      const now = performance.now();
      const { socket } = exchange.request;
      if (now - lastAsked > NEXT_VIEWER_MS) setTimeout(() => socket.cork(), LEAVES_AFTER_MS);
      lastAsked = now;
      return source.answer(exchange);
    },
  };
}

/** Its server breaks off in the middle, takes no requests for some seconds, and is back as if nothing had been. */
export function goesAway(source: StreamSource, seconds: number): StreamSource {
  let leavesAt = 0;
  let lastAsked = Number.NEGATIVE_INFINITY;
  return {
    ...source,
    answer(exchange) {
      const { request, response } = exchange;
      const now = performance.now();
      if (now - lastAsked > NEXT_VIEWER_MS) leavesAt = now + LEAVES_AFTER_MS;
      lastAsked = now;
      const left = leavesAt - now;
      if (left <= 0 && left > -seconds * 1000) return void request.socket.destroy();
      if (left > 0) {
        const leaving = setTimeout(() => response.destroy(), left);
        response.once('close', () => clearTimeout(leaving));
      }
      return source.answer(exchange);
    },
  };
}
