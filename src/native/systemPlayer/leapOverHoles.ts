import type { Off } from '../off';

/** Of what plays, where the element waits for more. */
const SMALLEST_REST = 0.1;

/**
 * Lets the picture go on behind a hole in what has arrived. It would stand still before it, while the sound passes
 * over it or waits as well.
 */
export function leapOverHoles(element: HTMLMediaElement): Off {
  const end = new AbortController();
  const { signal } = end;
  let last = 0;
  function look({ type }: Event): void {
    const { buffered, currentTime } = element;
    const place = last;
    last = currentTime;
    for (let index = 0; index + 1 < buffered.length; index++) {
      const next = buffered.start(index + 1);
      if (place < buffered.start(index) || place >= next) continue;
      const waits = type === 'waiting' && currentTime >= buffered.end(index) - SMALLEST_REST;
      if (!waits && currentTime < next) return;
      last = Math.max(currentTime, next);
      element.currentTime = last;
    }
  }
  element.addEventListener('timeupdate', look, { signal });
  element.addEventListener('waiting', look, { signal });
  return () => end.abort();
}
