import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import {
  type ProviderServer,
  type ProviderServerOptions,
  startProviderServer,
} from '../provider/startProviderServer';
import { FurnishedHomes } from './FurnishedHomes';

/** What the tests of a file have from the first one on. */
interface Homes {
  browser: Browser;
  provider: ProviderServer;
  open: FurnishedHomes['open'];
}

/** Devices that have their provider already, for all tests of the file that calls it. */
export function furnishHomes(
  options: ProviderServerOptions = {},
  prepare?: (provider: ProviderServer) => Promise<void> | void,
): Homes {
  const homes = {} as Homes;
  let close = async () => {};
  beforeAll(async () => {
    const [browser, provider] = await Promise.all([
      chromium.launch({ executablePath: findChromium() ?? undefined }),
      startProviderServer(options),
    ]);
    const furnished = new FurnishedHomes(browser, provider);
    Object.assign(homes, { browser, provider, open: furnished.open.bind(furnished) });
    close = async () => {
      await Promise.all([browser.close(), provider.close()]);
      furnished.remove();
    };
    await prepare?.(provider);
  });
  afterAll(() => close());
  return homes;
}
