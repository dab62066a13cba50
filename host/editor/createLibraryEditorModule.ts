import type { EditorRequest, LibraryEditorModule } from '../../src/native/libraryEditorModule';
import { EditorServer } from './EditorServer';
import { findPrivateAddress } from './findPrivateAddress';

interface ModuleOptions {
  pageDirectory(): string;
  /** Fires when the page that asked is gone: its servers go with it. */
  gone: AbortSignal;
  findAddress?(): string | null;
}

export function createLibraryEditorModule({
  pageDirectory,
  gone,
  findAddress = findPrivateAddress,
}: ModuleOptions): LibraryEditorModule {
  const servers = new Map<string, EditorServer>();
  const requestListeners = new Set<(request: EditorRequest) => void>();
  const stopListeners = new Set<(event: { serverId: string }) => void>();
  gone.addEventListener('abort', () => {
    for (const server of servers.values()) server.stop();
  });

  function listen<T>(listeners: Set<T>, run: T) {
    listeners.add(run);
    return () => void listeners.delete(run);
  }

  return {
    async start() {
      const address = findAddress();
      if (!address) throw new Error('This device has no address in a home network');
      const server = new EditorServer({
        address,
        pageDirectory: pageDirectory(),
        onRequest: (request) => {
          for (const run of requestListeners) run(request);
        },
        onStopped: (serverId) => {
          servers.delete(serverId);
          for (const run of stopListeners) run({ serverId });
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
    onLibraryEditorRequest: (run) => listen(requestListeners, run),
    onLibraryEditorStopped: (run) => listen(stopListeners, run),
  };
}
