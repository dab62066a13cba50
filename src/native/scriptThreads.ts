import type { NativeModules } from './nativeModules';
import { nativeModule } from './nativeModules';

/** What the device gives to a script that runs beside the page. */
export type ScriptModules = Pick<
  NativeModules,
  'deviceFacts' | 'fileStore' | 'gunzip' | 'httpClient' | 'sqlEngine'
>;

/** Each script exports it as `start`: the functions of the object are what the page can call. */
export type StartScript = (modules: ScriptModules) => Promise<object>;

/**
 * Scripts that come with the page and run in a thread of the device. What takes long there holds up neither keys nor
 * drawing.
 */
export interface ScriptThreads {
  /** Starts a script and gives what it offers. It ends with the page, or when `close` is called, whatever it does. */
  start<T>(name: string): Promise<T & { close(): Promise<void> }>;
}

export const scriptThreads = nativeModule('scriptThreads', () => null);
