import type { LibraryEditorEvent, LibraryEditorModule } from '../../src/native/libraryEditorModule';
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
  const listeners = new Set<(event: LibraryEditorEvent) => void>();
  const tell = (event: LibraryEditorEvent) => {
    for (const run of listeners) run(event);
  };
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
        onRequest: (request) => tell({ name: 'onLibraryEditorRequest', request }),
        onStopped: (serverId) => {
          servers.delete(serverId);
          tell({ name: 'onLibraryEditorStopped', serverId });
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
    subscribe(run) {
      listeners.add(run);
      return () => listeners.delete(run);
    },
  };
}
