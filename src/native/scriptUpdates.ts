import { nativeModule } from './nativeModules';

/** Newer scripts for the installed app. Nothing is looked for or fetched unless it is asked for. */
export interface ScriptUpdates {
  isEnabled: boolean;
  /** An update has to be made for this very version. */
  runtimeVersion: string | null;
  /** Goes to the server with each check. */
  setExtraParam(name: string, value: string): Promise<void>;
  check(): Promise<{ isAvailable: boolean }>;
  /** Rejects whatever is not signed by the app's maker. */
  fetch(): Promise<void>;
  /** Starts the app anew, with what was fetched. */
  reload(): Promise<void>;
  /** Only scripts that have come as far as the first screen are there again after a restart. */
  reportFirstScreen(): Promise<void>;
}

/** The host's part: it serves the page, and cannot load it anew. */
export interface PageUpdates extends Omit<ScriptUpdates, 'reload'> {
  serveFetched(): Promise<void>;
}

export const scriptUpdates = nativeModule('scriptUpdates', () => {
  const updates = nativeModule('pageUpdates', () => null);
  return (
    updates && {
      ...updates,
      async reload() {
        await updates.serveFetched();
        location.reload();
      },
    }
  );
});
