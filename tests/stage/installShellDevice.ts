import type { DeviceFacts } from '../../src/native/deviceFacts';
import { installNativeModules, type NativeModules } from '../../src/native/nativeModules';
import type { SqlDatabase } from '../../src/native/sqlEngine';

const database: SqlDatabase = {
  exec: async () => {},
  run: async () => {},
  first: async () => null,
  all: async () => [],
  hasRoom: async () => true,
  exclusive: (work) => work(database),
  close: async () => {},
};

/** For tests in the browser, which have no host: a device with nothing stored and without network. */
export function installShellDevice(deviceFacts: DeviceFacts, modules: Partial<NativeModules> = {}): void {
  installNativeModules({
    deviceFacts,
    androidTvPreview: null,
    fileStore: { cacheDirectory: async () => null } as NativeModules['fileStore'],
    httpClient: {} as NativeModules['httpClient'],
    keyValueStore: {
      getItem: async () => null,
      getMany: async () => ({}),
    } as Partial<NativeModules['keyValueStore']> as NativeModules['keyValueStore'],
    links: { getInitialUrl: async () => null, subscribe: () => () => {} },
    networkState: { subscribe: () => () => {} },
    secureStore: { getItem: async () => null, setItem: async () => {}, deleteItem: async () => {} },
    sqlEngine: { open: async () => database, deleteDatabase: async () => {} },
    ...modules,
  });
}
