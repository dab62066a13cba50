/*
 * Keeps one loop of fetch, report and timer going for a place. Each update sets the timer for the
 * next one, and a change of the app's state or the returned function aborts the request and clears
 * the timer. The client decides whether an update really sends something.
 */
import { CLOCK_LOOK_MS } from '../core/timing/TimesAhead';
import { appLifecycle } from '../native/appLifecycle';
import { clock } from '../native/clock';
import type { Off } from '../native/off';
import type { Coordinates } from './createForecastService';
import type { WeatherSnapshot } from './ForecastCache';
import { fetchCurrentWeather } from './weatherClient';

const WITHOUT_DATA_MS = 900_000;
const LEAST_DELAY_MS = 60_000;

/** How long to wait until the client is asked again. */
export function weatherRefreshDelay(refreshAfter: number | undefined, now = clock.now()): number {
  // A refreshAfter 10 seconds ahead, or already past, still gives 60 seconds.
  return refreshAfter === undefined ? WITHOUT_DATA_MS : Math.max(LEAST_DELAY_MS, refreshAfter - now);
}

/** Reports the weather of a place now and whenever there is news, as long as the app is in the foreground. */
export function followWeather(place: Coordinates, onWeather: (snapshot: WeatherSnapshot) => void): Off {
  let request: AbortController | undefined;
  let stopTimer: Off = () => {};

  async function update(): Promise<void> {
    if (appLifecycle.current() !== 'active') return;
    const current = new AbortController();
    request = current;
    const options = { enabled: true, signal: current.signal };
    const snapshot = await fetchCurrentWeather(place, options).catch(() => null);
    // An abort also arrives here as null. Without this check an ended update would set a new timer
    // that nobody stops.
    if (current.signal.aborted) return;
    if (snapshot) onWeather(snapshot);
    const delayMs = weatherRefreshDelay(snapshot?.refreshAfter);
    stopTimer = clock.setTimer(update, Math.min(delayMs, CLOCK_LOOK_MS));
  }
  function pause(): void {
    request?.abort();
    stopTimer();
  }
  const stopListening = appLifecycle.subscribe((state) => {
    pause();
    if (state === 'active') void update();
  });
  void update();
  return () => {
    stopListening();
    pause();
  };
}
