import { mediaRelay, type RelayedMedia } from '../mediaRelay';
import type { VideoSource } from '../systemPlayer';

let lastClosing: Promise<unknown> = Promise.resolve();

/** Whoever opens a source next waits for this. */
export function closeInTurn(closing: Promise<unknown>): void {
  lastClosing = Promise.allSettled([lastClosing, closing]);
}

/** Opens a source when the last one has gone: many accounts allow one connection. Giving it up closes it. */
export async function openInTurn(source: VideoSource, signal: AbortSignal): Promise<RelayedMedia> {
  await lastClosing;
  signal.throwIfAborted();
  const id = crypto.randomUUID();
  // The host may have opened it by then, and its answer be under way.
  const giveUp = () => closeInTurn(mediaRelay.close(id));
  signal.addEventListener('abort', giveUp);
  try {
    return await mediaRelay.open(id, source);
  } finally {
    signal.removeEventListener('abort', giveUp);
    signal.throwIfAborted();
  }
}
