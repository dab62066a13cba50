import { nativeModule } from './nativeModules';
import type { Off } from './off';

export type AppStateName = 'active' | 'inactive' | 'background';

export interface AppLifecycle {
  current(): AppStateName;
  subscribe(run: (state: AppStateName) => void): Off;
}

// A window that only loses the keyboard stays active: a browser may be open beside it to edit the library.
const pageLifecycle: AppLifecycle = {
  current: () => (document.visibilityState === 'visible' ? 'active' : 'background'),
  subscribe(run) {
    const report = () => run(pageLifecycle.current());
    document.addEventListener('visibilitychange', report);
    return () => document.removeEventListener('visibilitychange', report);
  },
};

export const appLifecycle = nativeModule('appLifecycle', () => pageLifecycle);
