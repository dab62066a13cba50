import type { EditorRequest, LibraryEditorModule } from '../../src/native/libraryEditorModule';
import { EditorServer } from './EditorServer';
import { findPrivateAddress } from './findPrivateAddress';

interface ModuleOptions {
  pageDirectory(): string;
  /** Fires when the page that asked is gone: its servers go with it. */
  gone: AbortSignal;
  findAddress?(): string | null;
  sendMs?: number;
}

export function createLibraryEditorModule({
  pageDirectory,
  gone,
  findAddress = findPrivateAddress,
  sendMs,
}: ModuleOptions): LibraryEditorModule {
  const servers = new Map<string, EditorServer>();
  const requests = listeners<EditorRequest>();
  const stops = listeners<string>();
  gone.addEventListener('abort', () => {
    for (const server of servers.values()) server.stop();
  });

  return {
    async start() {
      const address = findAddress();
      if (!address) throw new Error('This device has no address in a home network');
      const server = new EditorServer({
        address,
        pageDirectory: pageDirectory(),
        sendMs,
        onRequest: requests.tell,
        onStopped: (serverId) => {
          servers.delete(serverId);
          stops.tell(serverId);
        },
      });
      const baseUrl = await server.start();
      servers.set(server.serverId, server);
      if (gone.aborted) server.stop();
      return { serverId: server.serverId, baseUrl };
    },
    claimRequest: async (serverId, requestId) => servers.get(serverId)?.claim(requestId) ?? false,
    respond: async (serverId, requestId, reply) => servers.get(serverId)?.respond(requestId, reply),
    stop: async (serverId) => servers.get(serverId)?.stop(),
    subscribeRequests: requests.subscribe,
    subscribeStops: stops.subscribe,
  };
}

function listeners<T>() {
  const runs = new Set<(value: T) => void>();
  return {
    tell(value: T) {
      for (const run of runs) run(value);
    },
    subscribe(run: (value: T) => void) {
      runs.add(run);
      return () => runs.delete(run);
    },
  };
}
