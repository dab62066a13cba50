import type { Off } from '../off';

const MOST_STOPS = 2;
const COUNT_FOR_MS = 60_000;

/** Calls where what plays has stopped twice within a minute because nothing more was there. */
export function watchStops(element: HTMLMediaElement, run: () => void): Off {
  const end = new AbortController();
  const { signal } = end;
  let plays = false;
  let stops: number[] = [];
  const setPlays = ({ type }: Event) => {
    plays = type === 'playing';
  };
  element.addEventListener('playing', setPlays, { signal });
  // Whoever goes elsewhere waits as well.
  element.addEventListener('seeking', setPlays, { signal });
  element.addEventListener(
    'waiting',
    () => {
      if (!plays) return;
      plays = false;
      const now = performance.now();
      stops = [...stops.filter((at) => now - at < COUNT_FOR_MS), now];
      if (stops.length >= MOST_STOPS) run();
    },
    { signal },
  );
  return () => end.abort();
}
