import { mediaRelay, type RelayedMedia } from '../mediaRelay';
import type { VideoSource } from '../systemPlayer';

let lastClosing: Promise<unknown> = Promise.resolve();
let handedOn: { source: VideoSource; media: RelayedMedia } | null = null;

/** Whoever opens a source next waits for this. */
export function closeInTurn(closing: Promise<unknown>): void {
  // Each result would hold all those before it.
  lastClosing = Promise.allSettled([lastClosing, closing]).then(() => {});
}

/**
 * Leaves a source open that its player cannot play. The next one goes on with it, over the connection that it has, or
 * closes it; the relay keeps an unused connection for a few seconds alone.
 */
export function handOn(source: VideoSource, media: RelayedMedia): void {
  handedOn = { source, media };
}

/** Opens a source when the last one has gone: many accounts allow one connection. Giving it up closes it. */
export async function openInTurn(source: VideoSource, signal: AbortSignal): Promise<RelayedMedia> {
  await lastClosing;
  signal.throwIfAborted();
  const opened = handedOn;
  handedOn = null;
  if (opened && isSame(opened.source, source)) return opened.media;
  if (opened) closeInTurn(mediaRelay.close(opened.media.id));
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

const isSame = (one: VideoSource, other: VideoSource) =>
  one.url === other.url && one.headers?.['User-Agent'] === other.headers?.['User-Agent'];
