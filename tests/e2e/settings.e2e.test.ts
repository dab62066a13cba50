import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { FurnishedHomes } from './FurnishedHomes';
import type { RemoteInHand } from './RemoteInHand';

let browser: Browser;
let provider: ProviderServer;
let homes: FurnishedHomes;

beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer({ size: { channels: 6, movies: 3, series: 3 } }),
  ]);
  homes = new FurnishedHomes(browser, provider);
});
afterAll(async () => {
  await Promise.all([browser.close(), provider.close()]);
  homes.remove();
});

/** From the home screen's menu to the first row of a category. */
async function openSettings(remote: RemoteInHand, category: string, firstRow: string): Promise<void> {
  await remote.moveTo('Down', 'Settings');
  await remote.press('Enter');
  await remote.waitFor('Playlists / Providers');
  await remote.moveTo('Down', category);
  await remote.press('Enter');
  await remote.waitFor(firstRow);
}

test('a setting holds at once and after a restart, in whatever language it was made', async (context) => {
  const { page, remote, restart } = await homes.open(context);
  await openSettings(remote, 'General', 'Update Interval');
  await remote.moveTo('Down', 'Language');
  await remote.press('Enter');
  await remote.waitFor('System language');
  await remote.moveTo('Down', 'Deutsch');
  await remote.press('Enter');
  await remote.waitFor('Sprache');
  await remote.moveTo('Up', 'Update-Intervall');
  await remote.press('Enter');
  await remote.waitFor('24 Stunden');
  await remote.press('ArrowDown', 'Enter');
  await remote.waitFor('Update-Intervall');
  await page.getByText('alle 48 Stunden').waitFor();
  await remote.moveTo('Down', 'Sprache');
  await remote.press('Enter');
  await remote.waitFor('Deutsch');
  await remote.moveTo('Up', 'Systemsprache');
  await remote.press('Enter');
  await remote.waitFor('Language');

  const again = await restart();
  await openSettings(again.remote, 'General', 'Update Interval');
  await again.page.getByText('every 48 hours').waitFor();
});

test('a provider with a new password loads again', async (context) => {
  const { page, remote } = await homes.open(context);
  await openSettings(remote, 'Playlists / Providers', 'Add New Provider');
  await remote.moveTo('Down', 'Edit provider: tv');
  await remote.press('Enter');
  const save = async (key: string, answer: string) => {
    await remote.moveTo('Down', 'Password for tv');
    await remote.press('Enter');
    await page.getByTestId('on-screen-keyboard').waitFor();
    await remote.press(key, 'Escape');
    await remote.waitFor('Password for tv');
    await remote.moveTo('Down', 'Primary EPG URL for tv');
    await remote.moveTo('Down', 'Reset');
    await remote.moveTo('Right', 'Save');
    await remote.press('Enter');
    await page.getByText(answer).waitFor();
    await remote.select('OK');
    await remote.waitFor('Save');
  };
  await save('!', 'its provider data could not be refreshed');
  await remote.moveTo('Left', 'Reset');
  await remote.moveTo('Up', 'Edit provider: tv');
  await save('Backspace', 'Provider updated.');
  await page.getByText('Channels: 6').waitFor();
});

test('the PIN opens what is for adults, and the row locks it again', async (context) => {
  const { page, remote } = await homes.open(context);
  await openSettings(remote, 'Parental Control', 'Parental Control PIN');
  await remote.press('ArrowDown');
  await remote.select('Show Adult Content');
  await remote.waitFor('PIN Code');
  await remote.moveTo('Down', '1');
  await remote.press('Enter', 'Enter', 'Enter', 'Enter');
  await remote.select('Unlock adult content');
  await remote.select('OK');
  await remote.press('Escape');
  await remote.waitFor('Show Adult Content');
  await page.getByText('Unlocked').waitFor();
  await remote.press('Enter');
  await page.getByText('Locked', { exact: true }).waitFor();
});
