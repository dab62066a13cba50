import { join } from 'node:path';
import { googleServicesAt } from '../src/native/googleServices';
import { createSqlEngine, type SqlConnection } from '../src/native/host/createSqlEngine';
import { createGoogleDriveAuth } from './cloud/createGoogleDriveAuth';
import { createPairingCrypto } from './cloud/createPairingCrypto';
import { readOAuthClient } from './cloud/readOAuthClient';
import { createAddressOpener } from './device/createAddressOpener';
import { createLauncherRow } from './device/createLauncherRow';
import { createFileStore } from './files/createFileStore';
import { createHttpClient } from './http/createHttpClient';
import type { Turns } from './http/Pace';
import { KEPT_FREE } from './keptFree';
import { createKeyValueStore } from './keyValue/createKeyValueStore';
import { openKeyValueDatabase } from './keyValue/openKeyValueDatabase';
import { createConverter } from './media/convert/createConverter';
import { createMediaRelay } from './media/createMediaRelay';
import { createSecureStore } from './secure/createSecureStore';
import { createSqliteThreads, type SqliteThreads } from './sqlite/createSqliteThreads';

export interface HostServicesOptions {
  dataDirectory: string;
  /** How many connections to databases can be had at once. */
  readyConnections?: number;
  /** Origin that stands in for the cloud of provider sync. */
  cloudService?: string;
  /** Say when the servers of providers may be asked. */
  turns?: Turns;
  /** Gets what the person at the set should know, one line at a time. */
  warn?(message: string): void;
}

/** All services over one data folder. A page reaches the databases through threads, callers here by `sqlEngineOver`. */
export function createHostServices({
  dataDirectory,
  readyConnections,
  cloudService,
  turns,
  warn = console.warn,
}: HostServicesOptions) {
  const pictures = join(dataDirectory, 'pictures');
  const databases = createSqliteThreads(join(dataDirectory, 'databases'), {
    readyThreads: readyConnections,
    keepFree: KEPT_FREE,
    pictures,
  });
  const ownDatabases = createSqliteThreads(dataDirectory);
  const httpClient = createHttpClient(turns);
  const mediaRelay = createMediaRelay();
  const addressOpener = createAddressOpener();
  const secureStore = createSecureStore({ directory: dataDirectory });
  const client = readOAuthClient(dataDirectory, warn);
  const { renameDatabase } = ownDatabases;
  // Its damaged file is set aside where it is opened.
  const ownEngine = sqlEngineOver({ ...ownDatabases, reportDamage: async () => {} });
  const keyValueDatabase = openKeyValueDatabase({ ...ownEngine, renameDatabase }, warn);

  return {
    addressOpener,
    androidTvPreview: createLauncherRow(dataDirectory),
    converter: createConverter(mediaRelay),
    databases,
    fileStore: createFileStore({ cacheDirectory: join(dataDirectory, 'cache'), httpClient, pictures }),
    googleDriveAuth:
      client &&
      createGoogleDriveAuth({
        client,
        services: googleServicesAt(cloudService),
        secureStore,
        openAddress: addressOpener.open,
      }),
    googleDrivePairingCrypto: createPairingCrypto(),
    httpClient,
    keyValueStore: createKeyValueStore(keyValueDatabase),
    mediaRelay,
    secureStore,
    /** Rejects when the app could save nothing. */
    canSave: keyValueDatabase.then(() => {}),
    async close() {
      await mediaRelay.close();
      await keyValueDatabase.catch(() => {});
      await Promise.all([databases.close(), ownDatabases.close()]);
    },
  };
}

export type HostServices = ReturnType<typeof createHostServices>;

/** The databases for callers in the same process. */
export function sqlEngineOver({ connect, deleteDatabase, reportDamage }: SqliteThreads) {
  return createSqlEngine({
    connect: async (name) => (await connect(name)).client<SqlConnection>(),
    deleteDatabase,
    reportDamage,
  });
}
