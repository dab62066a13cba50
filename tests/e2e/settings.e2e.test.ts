import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { test } from 'vitest';
import { PLAYBACK_OBSERVATIONS_STORAGE_KEY } from '../../src/core/storage/storageKeys';
import { setPin } from './firstSteps';
import { furnishHomes } from './furnishHomes';
import type { RemoteInHand } from './RemoteInHand';

const homes = furnishHomes({ size: { channels: 6, movies: 3, series: 3 } });

/** From the home screen's menu to the first row of a category. */
async function openSettings(remote: RemoteInHand, category: string, firstRow: string): Promise<void> {
  await remote.moveTo('Down', 'Settings');
  await remote.press('Enter');
  await remote.waitFor('Playlists / Providers');
  await remote.moveTo('Down', category);
  await remote.press('Enter');
  await remote.waitFor(firstRow);
}

/** In the editor of the provider, which is open; it leads on to the button that saves. */
async function typeIntoPassword({ page, remote }: { page: Page; remote: RemoteInHand }, key: string) {
  await remote.moveTo('Down', 'Password for tv');
  await remote.press('Enter');
  await page.getByTestId('on-screen-keyboard').waitFor();
  await remote.press(key, 'Escape');
  await remote.waitFor('Password for tv');
  await remote.moveTo('Down', 'Primary EPG URL for tv');
  await remote.moveTo('Down', 'Reset');
  await remote.moveTo('Right', 'Save');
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

test('another player brings its own settings, and all of them survive a restart', async (context) => {
  const { page, remote, restart } = await homes.open(context);
  const choose = async (row: string, present: string, next: string) => {
    await remote.moveTo('Down', row);
    await remote.press('Enter');
    await remote.waitFor(present);
    await remote.moveTo('Down', next);
    await remote.press('Enter');
    await remote.waitFor(row);
  };
  await openSettings(remote, 'Advanced', 'Video Player Engine');
  await choose('Video Player Engine', 'ExoPlayer (Media3)', 'VLPlayer / MPV');
  await remote.moveTo('Left', 'Advanced');
  await remote.moveTo('Up', 'Playback');
  await remote.select('Playback');
  await remote.waitFor('Info Bar Auto-Hide');
  await choose('Info Bar Auto-Hide', '6 Seconds', '9 Seconds');
  await choose('Streaming Buffer Size', '32 MB', '128 MB');
  await choose('Video upscaling', 'Standard', 'High quality');
  await remote.moveTo('Down', 'Hardware Acceleration');
  await remote.press('Enter');

  const shown = ['after 9 seconds', '128 MB', 'High quality', /^Off$/];
  for (const text of shown) await page.getByText(text).waitFor();
  const again = await restart();
  await openSettings(again.remote, 'Playback', 'Info Bar Auto-Hide');
  for (const text of shown) await again.page.getByText(text).waitFor();
});

test('a provider with a new password loads again', async (context) => {
  const { provider } = homes;
  const home = await homes.open(context);
  const { page, remote } = home;
  await openSettings(remote, 'Playlists / Providers', 'Add New Provider');
  await remote.moveTo('Down', 'Edit provider: tv');
  await remote.press('Enter');
  const save = async (key: string, answer: string) => {
    await typeIntoPassword(home, key);
    await remote.press('Enter');
    await page.getByText(answer).waitFor();
    await remote.select('OK');
    await remote.waitFor('Save');
  };
  provider.misbehave({ match: 'player_api', status: 503 });
  context.onTestFinished(() => provider.behave());
  await save('!', 'its provider data could not be refreshed');
  provider.behave();
  await remote.moveTo('Left', 'Reset');
  await remote.moveTo('Up', 'Edit provider: tv');
  await save('Backspace', 'Provider updated.');
  await page.getByText('Channels: 6').waitFor();
});

test('a wrong password is refused, and one that nobody could check is corrected after a restart', async (context) => {
  const { provider } = homes;
  const home = await homes.open(context);
  const { page, remote, start } = home;
  await openSettings(remote, 'Playlists / Providers', 'Add New Provider');
  await remote.moveTo('Down', 'Edit provider: tv');
  await remote.press('Enter');
  await typeIntoPassword(home, '!');
  const save = async (title: string, answer: string) => {
    await remote.select('Save');
    await page.getByRole('alertdialog', { name: title, exact: true }).getByText(answer).waitFor();
    await remote.select('OK');
  };
  const refusal = 'Authentication failed. Check your credentials.';
  await save('Invalid provider settings', refusal);
  await page.getByText(refusal).waitFor();
  await page.getByText('Channels: 6').waitFor();
  provider.misbehave({ match: 'player_api', status: 503 });
  context.onTestFinished(() => provider.behave());
  await save('Error', 'its provider data could not be refreshed');
  provider.behave();

  await remote.moveTo('Up', 'Add New Provider');
  await remote.press('Enter');
  await page.getByText('Select a Provider').waitFor();
  const again = await start();
  await again.remote.waitFor('Add New Provider');
  await again.remote.moveTo('Up', 'Load profile tv');
  await again.remote.press('Enter');
  await again.remote.waitFor('Provider Name');
  await again.page.getByRole('heading', { name: 'Correct the login' }).waitFor();
  await again.remote.moveTo('Down', 'Password');
  await again.remote.fill(provider.accounts.xtream.password, 'real');
  await again.remote.moveTo('Right', 'Save credentials');
  await again.remote.press('Enter');
  await again.page.getByRole('button', { name: 'Play', exact: true }).waitFor();
});

test('who adds no provider after all goes back to the one before, and to the settings', async (context) => {
  const { page, remote } = await homes.open(context);
  await openSettings(remote, 'Playlists / Providers', 'Add New Provider');
  await remote.press('Enter');
  await page.getByText('Select a Provider').waitFor();
  await remote.select('Add New Provider');
  await remote.waitFor('Xtream Codes');
  await remote.press('Escape');
  await remote.waitFor('Add New Provider');
  await remote.press('Escape');
  await remote.waitFor('Settings');
  await page.getByText('Channels: 6').waitFor();
});

test('the PIN opens what is for adults, can be changed, and goes only for a new one', async (context) => {
  const { page, remote } = await homes.open(context);
  /** Four times the same digit. */
  const enter = async (direction: 'Down' | 'Right', digit: string) => {
    await remote.moveTo(direction, digit);
    await remote.press('Enter', 'Enter', 'Enter', 'Enter');
  };
  const confirm = async (button: string, answer: string) => {
    await remote.select(button);
    await page.getByText(answer).waitFor();
    await remote.select('OK');
  };
  await openSettings(remote, 'Parental Control', 'Parental Control PIN');
  await remote.press('ArrowDown');
  await remote.select('Show Adult Content');
  await remote.waitFor('PIN Code');
  await enter('Down', '1');
  await confirm('Unlock adult content', 'Adult content unlocked for this session.');
  await remote.waitFor('Current PIN');
  await enter('Down', '1');
  await enter('Right', '2');
  await confirm('Save PIN code', 'PIN code updated successfully.');

  await remote.press('Escape');
  await remote.waitFor('Show Adult Content');
  await page.getByText('Unlocked').waitFor();
  await remote.press('Enter');
  await page.getByText('Locked', { exact: true }).waitFor();
  await remote.press('Enter');
  await remote.waitFor('PIN Code');
  await remote.moveTo('Down', '1');
  await enter('Right', '2');
  await confirm('Unlock adult content', 'Adult content unlocked for this session.');

  await remote.waitFor('Current PIN');
  await remote.moveTo('Down', '1');
  await enter('Right', '2');
  await remote.moveTo('Left', 'Current PIN');
  await remote.moveTo('Up', 'Save PIN code');
  await confirm('Save PIN code', 'PIN code removed.');
  // The library has titles for adults.
  await remote.press('Escape');
  await setPin(remote);
  await remote.waitFor('Settings');
  await openSettings(remote, 'Parental Control', 'Parental Control PIN');
  await page.getByText('PIN is set').waitFor();
});

test('diagnostics that a phone saves name neither the provider nor its login', async (context) => {
  const { expect } = context;
  const { url, username, password } = homes.provider.accounts.xtream;
  const { page } = await homes.open(context, {
    device: 'phone',
    change: (store) => {
      const seen = {
        version: 1,
        sourceHash: 'a1b2c3d4',
        runtimePlatform: 'android',
        isTV: false,
        backend: 'android-vlplayerkit',
        effectivePlayer: 'vlplayer',
        outcome: 'failed',
        reason: `${url}/live/${username}/${password}/1.ts`,
        count: 2,
        firstSeenAt: 1,
        lastSeenAt: 2,
      };
      store
        .prepare('INSERT INTO items (key, value) VALUES (?, ?)')
        .run(PLAYBACK_OBSERVATIONS_STORAGE_KEY, JSON.stringify([seen]));
    },
  });
  await page.getByRole('button', { name: 'Settings' }).tap();
  await page.getByRole('tab', { name: 'General' }).tap();
  // This build knows no website, nor a service that would take diagnostics.
  await page.getByRole('button', { name: 'Privacy Policy' }).tap();
  await page.getByText('The document could not be opened.').waitFor();
  await page.getByRole('button', { name: 'OK' }).tap();
  const version = page.getByRole('button', { name: 'App version and build' });
  for (let press = 0; press < 7; press += 1) await version.tap();
  await page.getByRole('tab', { name: 'Advanced' }).tap();
  await page.getByRole('button', { name: 'Export playback diagnostics' }).tap();
  const answer = await page.getByText('Exported 1 playback observation ').textContent();
  const report = readFileSync(new URL(answer?.match(/file:.*json/)?.[0] ?? ''), 'utf8');
  expect(JSON.parse(report).observations).toMatchObject([{ outcome: 'failed', reason: 'redacted' }]);
  for (const secret of [new URL(url).host, username, password]) expect(report).not.toContain(secret);
  await page.getByRole('button', { name: 'OK' }).tap();
  await page.getByRole('button', { name: 'Send playback diagnostics' }).tap();
  await page.getByText('Failed to send playback diagnostics.').waitFor();
});
