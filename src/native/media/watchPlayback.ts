export interface PlaybackWatch {
  /** Without a picture, the first sound counts. */
  hasPicture: boolean;
  everyMs: number;
  onFirstFrame(): void;
  /** Time has passed. Time that stands still is no news. */
  onProgress(): void;
  /** Playback waits for data for as long as nobody would. It comes again while the silence lasts. */
  onSilence(): void;
  signal: AbortSignal;
}

const SILENCE_MS = 10_000;

/** Tells what people see and hear of an element that is to play. */
export function watchPlayback(element: HTMLVideoElement, watch: PlaybackWatch): void {
  const { everyMs, signal } = watch;
  let hasFirstFrame = false;
  let last = element.currentTime;
  let silentMs = 0;

  function tellFirstFrame(): void {
    if (hasFirstFrame || signal.aborted) return;
    hasFirstFrame = true;
    watch.onFirstFrame();
  }

  function look(): void {
    const { currentTime, paused, seeking, ended } = element;
    if (ended) return;
    if (currentTime !== last && !seeking) {
      last = currentTime;
      silentMs = 0;
      if (!watch.hasPicture && !paused) tellFirstFrame();
      if (hasFirstFrame) watch.onProgress();
    } else if (hasFirstFrame && !paused) {
      silentMs += everyMs;
      if (silentMs % SILENCE_MS < everyMs) watch.onSilence();
    }
  }

  // Each new place may take as long.
  element.addEventListener('seeking', () => (silentMs = 0), { signal });
  if (watch.hasPicture) element.requestVideoFrameCallback(tellFirstFrame);
  const timer = setInterval(look, everyMs);
  signal.addEventListener('abort', () => clearInterval(timer));
}
