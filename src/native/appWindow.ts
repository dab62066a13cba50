import { nativeModule } from './nativeModules';

/** What the page cannot do to the system by itself when it fills the screen. */
export interface AppWindow {
  /** Ends the app. */
  close(): Promise<void>;
  /** Rejects when nothing opens the address. */
  openUrl(url: string): Promise<void>;
}

const pageWindow: AppWindow = {
  async close() {
    window.close();
  },
  async openUrl(url) {
    // With "noopener" the browser never says whether a window came, so the new one is cut off by hand.
    const opened = window.open(url);
    if (!opened) throw new Error('Nothing opened the address');
    opened.opener = null;
  },
};

export const appWindow = nativeModule('appWindow', () => pageWindow);
