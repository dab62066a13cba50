import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'playwright';
import type { TestContext } from 'vitest';
import { RemoteInHand } from './RemoteInHand';
import { type Installation, type RunningApp, startApp } from './startApp';

/** Starts the app on one data folder, as often as the test wants. `furnish` puts into it what is there at first. */
export function createHousehold(browser: Browser, context: TestContext, furnish?: (folder: string) => void) {
  const { task, expect, onTestFinished } = context;
  const folder = mkdtempSync(join(tmpdir(), 'velmora-e2e-'));
  furnish?.(folder);
  let app: RunningApp | undefined;
  let shownOn = 'tv';
  onTestFinished(async () => {
    if (task.result?.state === 'fail') {
      await app?.page.screenshot({ path: join('build', 'e2e', `${task.name} (${shownOn}).png`) });
    }
    await app?.close();
    rmSync(folder, { recursive: true });
  });
  return async function start(device: 'tv' | 'phone' = 'tv', installation?: Installation) {
    await app?.close();
    shownOn = device;
    app = await startApp(browser, folder, device, installation);
    return { ...app, remote: new RemoteInHand(app.page, expect) };
  };
}
