import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { NETWORK_SWITCHES } from '../../host/launch/openWindow.mjs';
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
