const MOST_STOPS = 2;
const COUNT_FOR_MS = 60_000;

export interface StopWatch {
  /** The first picture is late, which says as much of the computer as stops do. */
  giveUp(): void;
  end(): void;
}

export interface WatchedStream {
  /** Whether somebody waits for its provider just now: that is no fault of this computer. */
  isWaiting(): Promise<boolean>;
  /** It has stopped twice within a minute because nothing more was there. */
  onTooWeak(): void;
  /** It has not, for a minute. */
  onStrong(): void;
}

/** Finds out whether this computer makes pictures in time. */
export function watchStops(element: HTMLMediaElement, stream: WatchedStream): StopWatch {
  const end = new AbortController();
  const { signal } = end;
  let plays = false;
  let stops: number[] = [];
  const giveUp = () => {
    if (signal.aborted) return;
    end.abort();
    stream.onTooWeak();
  };
  const setPlays = ({ type }: Event) => {
    plays = type === 'playing';
  };
  element.addEventListener('playing', setPlays, { signal });
  // Whoever goes elsewhere waits as well.
  element.addEventListener('seeking', setPlays, { signal });
  element.addEventListener(
    'waiting',
    async () => {
      if (!plays) return;
      plays = false;
      const now = performance.now();
      if (await stream.isWaiting()) return;
      stops = [...stops.filter((at) => now - at < COUNT_FOR_MS), now];
      if (stops.length >= MOST_STOPS) giveUp();
    },
    { signal },
  );
  const timer = setTimeout(() => stream.onStrong(), COUNT_FOR_MS);
  signal.addEventListener('abort', () => clearTimeout(timer));
  return { giveUp, end: () => end.abort() };
}
