import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, BrowserContextOptions, Page } from 'playwright';
import type { HostOptions, StartHost } from '../../host/launch/RunningHost';
import type { UpdateSource } from '../../release.mjs';

const SCREENS: Record<HostOptions['device'], BrowserContextOptions> = {
  // A television's window has 540 lines, however many dots the set has.
  tv: { viewport: { width: 960, height: 540 } },
  phone: { viewport: { width: 400, height: 800 }, hasTouch: true, isMobile: true },
};

export interface RunningApp {
  page: Page;
  /** What the browser had to complain about. */
  complaints: string[];
  /** As the launcher does, or a command line. */
  openLink(link: string): void;
  close(): Promise<void>;
}

export interface Installation {
  /** Where the built host lies. */
  hostFolder?: string;
  updates?: UpdateSource;
}

/** The built app in a window of its own, as `npm start` opens it. */
export async function startApp(
  browser: Browser,
  dataDirectory: string,
  device: HostOptions['device'] = 'tv',
  { hostFolder = 'build/host', updates }: Installation = {},
): Promise<RunningApp> {
  const host = pathToFileURL(resolve(hostFolder, 'main.js')).href;
  const { startHost }: { startHost: StartHost } = await import(/* @vite-ignore */ host);
  const running = await startHost({
    port: 0,
    dataDirectory,
    pageDirectory: resolve('build/page'),
    device,
    language: 'en',
    link: null,
    updates,
  });
  const context = await browser.newContext(SCREENS[device]);
  const page = await context.newPage();
  const complaints: string[] = [];
  page.on('pageerror', (error) => complaints.push(String(error.stack)));
  page.on('console', (message) => {
    if (['error', 'warning'].includes(message.type()))
      complaints.push(`${message.text()} ${message.location().url}`);
  });
  await page.goto(running.newAddress());
  return {
    page,
    complaints,
    openLink: running.openLink,
    async close() {
      await context.close();
      await running.close();
    },
  };
}
