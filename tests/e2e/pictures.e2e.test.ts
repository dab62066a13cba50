import { join } from 'node:path';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { NETWORK_SWITCHES } from '../../host/launch/openWindow.mjs';
import { PICTURE_LIMITS } from '../../host/pictures/createPictureHandler';
import { FolderCache } from '../../host/pictures/FolderCache';
import { watchFrames } from '../bench/watchFrames';
import { HOSTILE_PICTURES, RESTLESS_PICTURES } from '../provider/hostilePictures';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather, setPin } from './firstSteps';

let browser: Browser;
let provider: ProviderServer;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined, args: NETWORK_SWITCHES });
  provider = await startProviderServer();
});
afterAll(() => Promise.all([browser.close(), provider.close()]));

test('posters that never come hold up no film', async (context) => {
  const { expect } = context;
  const { page, remote, complaints } = await createHousehold(browser, context)();
  const { url, username, password } = provider.accounts.xtream;
  const fields = { 'Server URL': url, Username: username, Password: password };
  await addProvider(remote, { kind: 'Xtream Codes', fields, keyboard: 'real' });
  await setPin(remote);
  await declineWeather(remote);
  await page.getByRole('button', { name: 'Play' }).waitFor();
  const posters = page.locator('img[src*="poster"]');
  await expect
    .poll(() => posters.first().evaluate((image: HTMLImageElement) => image.naturalWidth))
    .not.toBe(0);

  expect(complaints).toEqual([]);

  const askHost = () =>
    page.evaluate(async () => {
      const start = performance.now();
      await fetch('/media/0/1.ts');
      return performance.now() - start;
    });
  provider.misbehave({ match: '/late/', silent: true });
  await posters.first().evaluate((image: HTMLImageElement, origin) => {
    for (let number = 0; number < 12; number++) {
      const late = image.cloneNode() as HTMLImageElement;
      late.src = image.src.replace(/of=.*/, `of=${encodeURIComponent(`${origin}/late/${number}`)}`);
      document.body.append(late);
    }
  }, provider.origin);
  expect(await askHost()).toBeLessThan(1_000);
});

test('pictures that no browser can bear leave the page alone, also those that were kept', async (context) => {
  const { expect, onTestFinished } = context;
  const hostile = await startProviderServer({
    size: { channels: 20, movies: 20, series: 20 },
    hasHostilePictures: true,
  });
  onTestFinished(() => hostile.close());
  let pictures = '';
  const start = createHousehold(browser, context, (folder) => {
    pictures = join(folder, 'pictures');
  });
  const app = await start();
  let page = app.page;
  const { url, username, password } = hostile.accounts.xtream;
  const fields = { 'Server URL': url, Username: username, Password: password };
  await addProvider(app.remote, { kind: 'Xtream Codes', fields, keyboard: 'real' });
  await setPin(app.remote);
  await declineWeather(app.remote);

  const look = async () => {
    await page.getByRole('button', { name: 'Play' }).waitFor();
    const frames = await page.evaluateHandle(watchFrames);
    const countLoaded = () =>
      page
        .locator('img[src*="of="]')
        .evaluateAll(
          (images) => images.filter((image) => (image as HTMLImageElement).naturalWidth > 0).length,
        );
    await expect.poll(countLoaded, { timeout: 60_000 }).toBeGreaterThan(3);
    const { longest } = await frames.evaluate((stop) => stop());
    expect(longest).toBeLessThan(1_000);
  };
  await look();
  ({ page } = await start());
  await look();

  // As they lie there from before anybody looked at them.
  const cache = new FolderCache(pictures, PICTURE_LIMITS);
  for (const before of [[HOSTILE_PICTURES[0]!], RESTLESS_PICTURES]) {
    const paths = hostile.requests.map(({ path }) => path).filter((path) => /logo|poster/.test(path));
    for (const [index, path] of paths.entries())
      await cache.write(hostile.origin + path, Buffer.from(before[index % before.length]!));
    ({ page } = await start());
    await look();
  }
});
