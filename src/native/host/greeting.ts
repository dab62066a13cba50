import type { RemoteObject } from './CallClient';
import type { DeviceRecord } from './deviceRecord';

/** The first object of each connection. */
export const HOST = 1;

/** What the page learns before any application module loads. */
export interface Greeting {
  device: DeviceRecord;
  /** By name; null for what this host lacks. */
  modules: Record<string, RemoteObject | null>;
}

/** Where the host answers with a text that only it knows. */
export const SIGN_PATH = '/sign';

/** The host closes a page's socket with this code when another page has taken the app over. */
export const TAKEN_OVER = 4001;
