import { createShouldContinue, type ShouldContinue } from '../../core/timing/createShouldContinue';
import { untilAborted } from '../../core/timing/stopTogether';
import { XmltvImportCancelledError } from '../../library/guide/XmltvImportCancelledError';
import { clock } from '../../native/clock';

/** A load that nobody wants any more stops a silent server within this time. */
const CANCELLATION_POLL_MS = 50;

/** A relay may hand over megabytes at once; reading those at one go would hold up the screens. */
const LARGEST_PIECE_BYTES = 131_072;

export interface XmltvStreamLimits {
  signal?: AbortSignal;
  shouldContinue?: ShouldContinue;
  /** The longest wait for one piece. */
  inactivityTimeoutMs?: number;
  /** For the whole stream, with the time that its reader takes for the pieces. */
  totalTimeoutMs?: number;
}

/**
 * Hands out the pieces of a response body. While one is worked on the next is fetched, but no more than that: a
 * slow reader slows the download.
 */
export async function* readXmltvStream(
  stream: ReadableStream<Uint8Array>,
  limits: XmltvStreamLimits,
): AsyncGenerator<Uint8Array, void> {
  const { signal, inactivityTimeoutMs = 30_000, totalTimeoutMs = 600_000 } = limits;
  const shouldContinue = createShouldContinue(limits);
  const reader = stream.getReader();
  // The first of the four stops gives the reason; an aborted signal takes no second one.
  const stop = new AbortController();
  const stopAfter = (ms: number, message: string) => clock.setTimer(() => stop.abort(new Error(message)), ms);
  const cancel = () => stop.abort(new XmltvImportCancelledError());
  const poll = () => {
    if (!shouldContinue()) cancel();
  };
  const fetchPiece = () => {
    const piece = reader.read();
    // Its failure shows when its turn comes.
    piece.catch(() => {});
    return piece;
  };
  poll();
  signal?.addEventListener('abort', cancel, { once: true });
  const endPolling = clock.setRepeating(poll, CANCELLATION_POLL_MS);
  const endTotal = stopAfter(totalTimeoutMs, 'XMLTV total duration exceeded');
  try {
    let next = fetchPiece();
    for (;;) {
      stop.signal.throwIfAborted();
      const endWaiting = stopAfter(inactivityTimeoutMs, 'XMLTV reader inactivity timeout');
      const { done, value } = await untilAborted(stop.signal, next).finally(endWaiting);
      stop.signal.throwIfAborted();
      if (done) return;
      next = fetchPiece();
      for (let at = 0; at < value.length; at += LARGEST_PIECE_BYTES) {
        yield value.subarray(at, at + LARGEST_PIECE_BYTES);
      }
    }
  } finally {
    endPolling();
    endTotal();
    signal?.removeEventListener('abort', cancel);
    reader.cancel(stop.signal.reason).catch(() => {});
  }
}
