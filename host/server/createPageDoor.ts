import type { WebSocket } from 'ws';
import type { DeviceRecord } from '../../src/native/host/deviceRecord';
import { joinMessages, sendInMessages } from '../../src/native/host/frames';
import { type Greeting, TAKEN_OVER } from '../../src/native/host/greeting';
import type { HttpClient, HttpRequestOptions } from '../../src/native/httpClient';
import type { Links } from '../../src/native/links';
import type { NetworkState } from '../../src/native/networkState';
import type { PageUpdates } from '../../src/native/scriptUpdates';
import { CallServer } from '../calls/CallServer';
import type { HostServices } from '../createHostServices';
import { createApkInstaller } from '../device/createApkInstaller';
import { createLibraryEditorModule } from '../editor/createLibraryEditorModule';
import type { ScriptThreads } from '../scripts/createScriptThreads';

export interface PageDoorOptions {
  device: DeviceRecord;
  services: HostServices;
  scripts: ScriptThreads;
  links: Links;
  networkState: NetworkState;
  pageUpdates: PageUpdates | null;
  /** Holds the page that other devices open to edit the library. */
  editorDirectory(): string;
}

/**
 * Takes in one page at a time. A new one takes the app over: two would each write what they remember over what
 * the other has written.
 */
export function createPageDoor({
  device,
  services,
  scripts,
  links,
  networkState,
  pageUpdates,
  editorDirectory,
}: PageDoorOptions) {
  let present: { socket: WebSocket; end(): void } | null = null;

  /** What the page may call, null for what this host lacks. Requests without a signal of their own end with the page. */
  function modulesFor(gone: AbortSignal): Record<string, object | null> {
    const { androidTvPreview, databases, fileStore, httpClient, keyValueStore, secureStore } = services;
    const request: HttpClient['request'] = (url, options) =>
      httpClient.request(url, { signal: gone, ...options });
    /** For one of megabytes, which the page hands over in pieces. */
    function startBody() {
      let body = '';
      return {
        add(piece: string) {
          body += piece;
        },
        request: (url: string, options: HttpRequestOptions) => request(url, { ...options, body }),
        close() {},
      };
    }
    return {
      addressOpener: services.addressOpener,
      androidTvPreview,
      apkInstaller: createApkInstaller(device),
      fileStore: {
        ...fileStore,
        download: (url, uri, options) => fileStore.download(url, uri, { signal: gone, ...options }),
      } satisfies typeof fileStore,
      googleDriveAuth: services.googleDriveAuth,
      googleDrivePairingCrypto: services.googleDrivePairingCrypto,
      httpClient: { ...httpClient, request, startBody },
      keyValueStore,
      libraryEditorModule: createLibraryEditorModule({ pageDirectory: editorDirectory, gone }),
      links,
      mediaRelay: services.mediaRelay.forPage(gone),
      networkState,
      pageUpdates,
      scripts: { start: scripts.start, subscribe: scripts.subscribe },
      secureStore,
      sqlConnections: {
        connect: databases.connect,
        deleteDatabase: databases.deleteDatabase,
        reportDamage: databases.reportDamage,
      },
    };
  }

  return (socket: WebSocket) => {
    // A page that hangs answers no farewell, and would keep the databases locked as long.
    present?.socket.close(TAKEN_OVER);
    present?.end();
    const gone = new AbortController();
    const server = new CallServer((frame) => sendInMessages(frame, (message) => socket.send(message)));
    server.offer({
      async begin(): Promise<Greeting> {
        // A statement that runs goes on without its page. While it publishes a library, whoever reads or writes that
        // one finds it locked or half there.
        await Promise.all([scripts.whenEnded(), services.databases.whenEnded()]);
        const modules = Object.entries(modulesFor(gone.signal)).map(([name, module]) => [
          name,
          module && server.offerLasting(module),
        ]);
        return { device, modules: Object.fromEntries(modules) };
      },
    });
    const page = {
      socket,
      end() {
        if (present === page) present = null;
        gone.abort(new Error('The page has gone'));
        server.close();
      },
    };
    present = page;
    // Threads take bytes.
    const receive = joinMessages((frame) =>
      server.receive(typeof frame === 'string' ? Buffer.from(frame) : frame),
    );
    socket.on('message', (data) => {
      // What a page sends after another took over must not touch the data any more.
      if (present === page) receive(data as Buffer<ArrayBuffer>);
    });
    socket.on('error', () => {});
    socket.on('close', page.end);
  };
}
