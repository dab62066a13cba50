import { nativeModule } from './nativeModules';
import type { Off } from './off';

export type AppStateName = 'active' | 'inactive' | 'background';

export interface AppLifecycle {
  current(): AppStateName;
  subscribe(run: (state: AppStateName) => void): Off;
}

const LOOK_MS = 30_000;

/** While a computer sleeps its timers stand still, and a window that stays in front is not told: the clock tells. */
function whenClockJumps(run: () => void): Off {
  let last = Date.now();
  const handle = setInterval(() => {
    const passed = Date.now() - last;
    last += passed;
    if (Math.abs(passed - LOOK_MS) > LOOK_MS) run();
  }, LOOK_MS);
  return () => clearInterval(handle);
}

// A window that only loses the keyboard stays active: a browser may be open beside it to edit the library.
const pageLifecycle: AppLifecycle = {
  current: () => (document.visibilityState === 'visible' ? 'active' : 'background'),
  subscribe(run) {
    const report = () => run(pageLifecycle.current());
    document.addEventListener('visibilitychange', report);
    const stopLooking = whenClockJumps(() => {
      if (pageLifecycle.current() === 'active') run('active');
    });
    return () => {
      document.removeEventListener('visibilitychange', report);
      stopLooking();
    };
  },
};

export const appLifecycle = nativeModule('appLifecycle', () => pageLifecycle);
