/*
 * Builds one bench page with Vite and puts the real host services behind it, all within this
 * process. The page's socket reaches the services and script threads through the page door, and
 * HTTP routes lead to the media relay and the converter. The caller gets the page once its global
 * is there, and has to call `close` to end it all.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium, type Page } from 'playwright';
import { build } from 'vite';
import type { WebSocket } from 'ws';
import { buildPageScripts } from '../../host/bundleForNode.mjs';
import { createHostServices } from '../../host/createHostServices';
import { createLinks } from '../../host/device/createLinks';
import { createNetworkState } from '../../host/device/createNetworkState';
import { describeDevice } from '../../host/device/describeDevice';
import { findChromium } from '../../host/findChromium.mjs';
import { Pace } from '../../host/http/Pace';
import { createScriptThreads } from '../../host/scripts/createScriptThreads';
import { createPageDoor } from '../../host/server/createPageDoor';
import { startServer } from '../../host/server/startServer';

/**
 * The data folder lasts until `close`, which deletes it.
 */
export interface HostPage {
  page: Page;
  dataDirectory: string;
  close(): Promise<void>;
}

/**
 * Opens one of the bench's own pages in Chromium, with a host and an empty data folder behind it. `onSocket` gets
 * the page's socket before the host does.
 */
export async function openHostPage(
  folder: string,
  onSocket?: (socket: WebSocket) => void,
): Promise<HostPage> {
  const dataDirectory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  // Lies within the data folder, so removing that one folder clears both.
  const pageDirectory = join(dataDirectory, 'page');
  await build({
    configFile: resolve('vite.config.ts'),
    logLevel: 'warn',
    root: resolve('tests/bench', folder),
    build: { outDir: pageDirectory, emptyOutDir: true, sourcemap: false },
  });
  // Has to follow the build, whose `emptyOutDir` would delete the scripts again.
  await buildPageScripts(pageDirectory, resolve('.'));
  const services = createHostServices({ dataDirectory });
  const device = describeDevice('tv', 'en', { views: { VLPlayerKitView: { mpvAvailable: true } } });
  const scripts = createScriptThreads({
    dataDirectory,
    device,
    scriptDirectory: () => join(pageDirectory, 'scripts'),
    databases: services.databases,
    turns: new Pace(),
  });
  const door = createPageDoor({
    device,
    services,
    scripts,
    links: createLinks(null).links,
    networkState: createNetworkState(),
    pageUpdates: null,
    editorDirectory: () => dataDirectory,
  });
  const server = await startServer({
    port: 0,
    // Port 0 lets the system choose a free one; the address is therefore asked of the server
    // later.
    pageDirectory: () => pageDirectory,
    routes: { '/media': services.mediaRelay.answer, '/converted': services.converter.answer },
    onPage(socket) {
      // Called first, so that a bench can attach its listeners before the host uses the socket.
      onSocket?.(socket);
      door(socket);
    },
  });
  // Without this flag Chromium reports coarse, rarely updated values in `performance.memory`.
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ['--enable-precise-memory-info'],
  });
  const page = await browser.newPage({ bypassCSP: true });
  page.on('pageerror', (error) => console.error(error));
  page.on('console', (message) => message.type() === 'error' && console.error(message.text()));
  await page.goto(server.newOpeningAddress());
  // Loading the document is not enough, as a page may set its global only after awaiting the host.
  await page.waitForFunction('window.measurements || window.stage');
  return {
    page,
    dataDirectory,
    async close() {
      // Taken down from the outside in: the page first, then the server, then the script threads,
      // which hold the databases of the services closed after them. The folder goes last, when
      // nothing here uses it any longer.
      await browser.close();
      await server.close();
      await scripts.close();
      await services.close();
      rmSync(dataDirectory, { recursive: true, force: true });
    },
  };
}
