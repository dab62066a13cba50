import { nativeModule } from './nativeModules';
import type { Off } from './off';

/** Addresses that the app is asked to open. They come from outside and grant nothing by themselves. */
export interface Links {
  /** The one that the app was started with; each link is handed out once. */
  getInitialUrl(): Promise<string | null>;
  subscribe(run: (url: string) => void): Off;
}

export const links = nativeModule('links');
