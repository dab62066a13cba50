import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Browser, Page } from 'playwright';
import type { TestContext } from 'vitest';
import type { ProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather, setPin } from './firstSteps';
import { RemoteInHand } from './RemoteInHand';
import { startApp } from './startApp';
import { Viewer } from './Viewer';

const playButton = (page: Page) => page.getByRole('button', { name: 'Play', exact: true });

export interface HomeOptions {
  device?: 'tv' | 'phone';
  /** May change what the device has stored before it starts. */
  change?(store: Database.Database): void;
}

/** Devices that have their provider already. It is added once, for all tests of a file. */
export class FurnishedHomes {
  readonly #browser;
  readonly #provider;
  readonly #folder = mkdtempSync(join(tmpdir(), 'velmora-e2e-furnished-'));
  #furnishing: Promise<void> | undefined;

  constructor(browser: Browser, provider: ProviderServer) {
    this.#browser = browser;
    this.#provider = provider;
  }

  /** Shows the home screen. */
  async open(context: TestContext, { device = 'tv', change }: HomeOptions = {}) {
    this.#furnishing ??= this.#furnish(context);
    await this.#furnishing;
    // What was watched in another home is no concern of this one.
    this.#provider.streams.account.forget();
    const start = createHousehold(this.#browser, context, (folder) => {
      cpSync(this.#folder, folder, { recursive: true });
      const store = new Database(join(folder, 'velmora.db'));
      change?.(store);
      store.close();
    });
    const { catalogue } = this.#provider;
    const channels = Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index));
    const restart = async () => {
      const app = await start(device);
      await playButton(app.page).waitFor();
      if (device === 'tv') await app.remote.waitFor('Home');
      const titles = channels.map(({ name }) => name);
      return { ...app, viewer: new Viewer(app.page, titles) };
    };
    /** `start` waits for nothing: the provider may be gone by then. */
    return { ...(await restart()), restart, start: () => start(device) };
  }

  remove(): void {
    rmSync(this.#folder, { recursive: true });
  }

  async #furnish({ expect }: TestContext): Promise<void> {
    const { page, close } = await startApp(this.#browser, this.#folder);
    const remote = new RemoteInHand(page, expect);
    const { url, username, password } = this.#provider.accounts.xtream;
    const fields = { 'Server URL': url, Username: username, Password: password };
    await addProvider(remote, { kind: 'Xtream Codes', fields, keyboard: 'real' });
    await setPin(remote);
    await declineWeather(remote);
    // The home screen comes before the last section of the library does.
    for (const count of Object.values(this.#provider.catalogue.size)) {
      await page
        .getByText(new RegExp(`^${count.toLocaleString('en')} `))
        .first()
        .waitFor({ state: 'attached' });
    }
    await close();
  }
}
