/*
 * Pairs a television and a phone once, then gives each test copies of the result. What is kept has
 * two halves that belong together: the data folders of both devices and the files in the cloud's
 * drive. `open` puts both back, so a test starts from the paired state whatever the one before it
 * did.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'playwright';
import type { TestContext } from 'vitest';
import type { CloudServer } from '../cloud/startCloudServer';
import { writeClient } from '../cloud/writeClient';
import { createHousehold } from './createHousehold';
import { RemoteInHand } from './RemoteInHand';
import { type RunningApp, startApp } from './startApp';

export interface TvInUse extends RunningApp {
  remote: RemoteInHand;
}

/** A television and a phone that share one backup. They are paired once, for all tests of a file. */
export class PairedDevices {
  readonly #browser;
  readonly #cloud;
  readonly #pair;
  readonly #folder = mkdtempSync(join(tmpdir(), 'velmora-e2e-paired-'));
  #pairing: Promise<void> | undefined;
  #files: CloudServer['drive']['files'] = [];

  /** `pair` does it as people do, on two new devices. */
  constructor(browser: Browser, cloud: CloudServer, pair: (tv: TvInUse, phone: RunningApp) => Promise<void>) {
    this.#browser = browser;
    this.#cloud = cloud;
    this.#pair = pair;
  }

  async open(context: TestContext) {
    // Calls that come while the pairing runs wait for the same promise.
    this.#pairing ??= this.#prepare(context);
    await this.#pairing.catch((error) => {
      // The next test tries again.
      this.#pairing = undefined;
      // The test that met the failure still fails with it.
      throw error;
    });
    const { drive } = this.#cloud;
    // The drive is shared by the tests, so files that an earlier one left there must go before the
    // kept ones return.
    drive.clear();
    for (const { name, content } of this.#files) drive.add(name, content);
    const startFrom = (device: 'tv' | 'phone') =>
      createHousehold(this.#browser, context, (folder) =>
        cpSync(join(this.#folder, device), folder, { recursive: true }),
      );
    const [startTv, startPhone] = [startFrom('tv'), startFrom('phone')];
    const openTv = async () => {
      const tv = await startTv();
      await tv.remote.waitFor('Home');
      return tv;
    };
    const [tv, phone] = await Promise.all([openTv(), startPhone('phone')]);
    return { tv, phone, restartTv: openTv };
  }

  /**
   * Only after the last `open`, which copies from this folder and does not pair again.
   */
  remove(): void {
    rmSync(this.#folder, { recursive: true });
  }

  async #prepare({ expect }: TestContext): Promise<void> {
    this.#cloud.drive.clear();
    const start = (device: 'tv' | 'phone') => {
      const folder = join(this.#folder, device);
      // A failed attempt may have left a half-paired folder, and the next one needs new devices.
      rmSync(folder, { recursive: true, force: true });
      writeClient(folder);
      return startApp(this.#browser, folder, device);
    };
    const [tv, phone] = await Promise.all([start('tv'), start('phone')]);
    try {
      await this.#pair({ ...tv, remote: new RemoteInHand(tv.page, expect) }, phone);
    } finally {
      // Both apps end even when the pairing fails, and before their folders are copied.
      await Promise.all([tv.close(), phone.close()]);
    }
    this.#files = this.#cloud.drive.files;
  }
}
