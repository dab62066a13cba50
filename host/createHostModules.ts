import { join } from 'node:path';
import { createSqlEngine, type SqlConnection } from '../src/native/host/createSqlEngine';
import type { NativeModules } from '../src/native/nativeModules';
import { createFileStore } from './files/createFileStore';
import { createHttpClient } from './http/createHttpClient';
import { createKeyValueStore } from './keyValue/createKeyValueStore';
import { openKeyValueDatabase } from './keyValue/openKeyValueDatabase';
import { createSecureStore } from './secure/createSecureStore';
import { createSqliteThreads, type SqliteThreads } from './sqlite/createSqliteThreads';

export type HostModules = Pick<
  NativeModules,
  'fileStore' | 'httpClient' | 'keyValueStore' | 'secureStore' | 'sqlEngine'
>;

export interface HostModulesOptions {
  dataDirectory: string;
  /** Gets what the person at the set should know, one line at a time. */
  warn?(message: string): void;
}

/** The host's modules for callers in the same process. */
export function createHostModules({
  dataDirectory,
  warn = console.warn,
}: HostModulesOptions): HostModules & { close(): Promise<void> } {
  const databases = createSqliteThreads(join(dataDirectory, 'databases'));
  const ownDatabases = createSqliteThreads(dataDirectory);
  const httpClient = createHttpClient();
  const { renameDatabase } = ownDatabases;
  const keyValueDatabase = openKeyValueDatabase({ ...sqlEngineOver(ownDatabases), renameDatabase }, warn);

  return {
    fileStore: createFileStore({ cacheDirectory: join(dataDirectory, 'cache'), httpClient }),
    httpClient,
    keyValueStore: createKeyValueStore(keyValueDatabase),
    secureStore: createSecureStore({ directory: dataDirectory }),
    sqlEngine: sqlEngineOver(databases),
    async close() {
      await keyValueDatabase.catch(() => {});
      await Promise.all([databases.close(), ownDatabases.close()]);
    },
  };
}

function sqlEngineOver({ connect, deleteDatabase }: SqliteThreads) {
  return createSqlEngine({
    connect: async (name) => (await connect(name)).client<SqlConnection>(),
    deleteDatabase,
  });
}
