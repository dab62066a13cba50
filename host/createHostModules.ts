import { join } from 'node:path';
import { CallClient } from '../src/native/host/CallClient';
import { createSqlEngine, type SqlConnection } from '../src/native/host/createSqlEngine';
import type { NativeModules } from '../src/native/nativeModules';
import { createSqliteThreads } from './sqlite/createSqliteThreads';
import type { SqliteThread } from './sqlite/SqliteThread';

export type HostModules = Pick<NativeModules, 'sqlEngine'>;

/** The host's modules for callers in the same process. */
export function createHostModules({
  dataDirectory,
}: {
  dataDirectory: string;
}): HostModules & { close(): Promise<void> } {
  const threads = createSqliteThreads(join(dataDirectory, 'databases'));
  const open = new Set<SqliteThread>();

  async function connect(name: string): Promise<SqlConnection> {
    const thread = await threads.connect(name);
    open.add(thread);
    thread.ended.then(() => open.delete(thread));
    const client = new CallClient((frame) => thread.forward(frame));
    thread.connect((frame) => client.receive(frame));
    return client.object({ id: 1, methods: thread.methods, members: {} });
  }

  return {
    sqlEngine: createSqlEngine({ connect, deleteDatabase: threads.deleteDatabase }),
    async close() {
      await Promise.all([...open].map((thread) => thread.close()));
    },
  };
}
