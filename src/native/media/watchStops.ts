const MOST_STOPS = 2;
const COUNT_FOR_MS = 60_000;
const MOST_STREAMS = 2;
const TRY_AGAIN_MS = 3_600_000;

let streamsGivenUp = 0;
let lastAt = 0;

export interface StopWatch {
  /** The first picture is late, which says as much of the computer as stops do. */
  giveUp(): void;
  end(): void;
}

/** Each stream that this computer makes whole pictures of has stopped lately: the next one would begin with stops, too. */
export const isTooWeak = (): boolean =>
  streamsGivenUp >= MOST_STREAMS && performance.now() - lastAt < TRY_AGAIN_MS;

/** Calls where what plays has stopped twice within a minute because nothing more was there. */
export function watchStops(element: HTMLMediaElement, run: () => void): StopWatch {
  const end = new AbortController();
  const { signal } = end;
  let plays = false;
  let stops: number[] = [];
  const giveUp = () => {
    if (signal.aborted) return;
    end.abort();
    streamsGivenUp++;
    lastAt = performance.now();
    run();
  };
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
      if (stops.length >= MOST_STOPS) giveUp();
    },
    { signal },
  );
  const isStrong = setTimeout(() => {
    streamsGivenUp = 0;
  }, COUNT_FOR_MS);
  signal.addEventListener('abort', () => clearTimeout(isStrong));
  return { giveUp, end: () => end.abort() };
}
