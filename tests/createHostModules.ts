import { createHostServices, type HostServicesOptions, sqlEngineOver } from '../host/createHostServices';
import { gunzip } from '../host/files/gunzip';
import type { NativeModules } from '../src/native/nativeModules';

type HostModules = Pick<
  NativeModules,
  | 'androidTvPreview'
  | 'fileStore'
  | 'gunzip'
  | 'httpClient'
  | 'keyValueStore'
  | 'mediaRelay'
  | 'secureStore'
  | 'sqlEngine'
>;

/** The host's modules as a page has them, for tests in the same process. */
export function createHostModules(options: HostServicesOptions): HostModules & { close(): Promise<void> } {
  const { databases, canSave, mediaRelay, ...services } = createHostServices(options);
  // Whoever calls the store hears of it.
  canSave.catch(() => {});
  return {
    ...services,
    gunzip,
    mediaRelay: mediaRelay.forPage(new AbortController().signal),
    sqlEngine: sqlEngineOver(databases),
  };
}
