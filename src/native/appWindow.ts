import { nativeModule } from './nativeModules';

/** What the page cannot do to the system by itself when it fills the screen. */
export interface AppWindow {
  /** Ends the app. */
  close(): Promise<void>;
}

const pageWindow: AppWindow = {
  async close() {
    window.close();
  },
};

export const appWindow = nativeModule('appWindow', () => pageWindow);
