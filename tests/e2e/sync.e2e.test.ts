/*
 * Follows a television and a phone that share their settings through an encrypted backup in a
 * pretended Google Drive. The television is driven by remote, where focus has to be moved step by
 * step, and the phone by touch; helpers for each come first. shareProviders pairs the two, and
 * most tests begin with devices.open, where both already have the provider "Nordlicht". Changes
 * travel when a page becomes visible, when the app starts or when somebody asks for it, so the
 * order of hiding, changing and showing matters. Most tests end by checking that neither page
 * complained.
 */
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { installEverydayBrowser } from '../cloud/installEverydayBrowser';
import { type CloudServer, startCloudServer } from '../cloud/startCloudServer';
import { writeClient } from '../cloud/writeClient';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather, setPin } from './firstSteps';
import { PairedDevices, type TvInUse } from './PairedDevices';
import { prepareStreams } from './prepareStreams';
import type { RemoteInHand } from './RemoteInHand';
import type { RunningApp } from './startApp';
import { Viewer } from './Viewer';

const SYNC_ROW = 'Open Google Drive synchronization settings';
const SAVED = 'Provider settings were encrypted and saved in Google Drive.';
/** What has changed may have been sent by itself before anybody asks for it. */
const IN_STEP = /(encrypted and saved|up to date) in Google Drive/;

let browser: Browser;
let provider: ProviderServer;
let cloud: CloudServer;
let devices: PairedDevices;

beforeAll(async () => {
  // The three do not need each other, so they start side by side.
  [browser, provider, cloud] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer({ size: { channels: 6, movies: 3, series: 3 } }),
    startCloudServer(),
  ]);
  installEverydayBrowser();
  cloud.signIn.consent = 'always';
  // The host runs in this very process when startApp loads it, so the variable has to be set
  // before the first app starts.
  process.env.VELMORA_CLOUD_SERVICE = cloud.origin;
  // shareProviders is handed over here and not called by the tests, which nevertheless count on
  // what it sets up.
  devices = new PairedDevices(browser, cloud, shareProviders);
});
afterAll(async () => {
  // The browser and servers go first, and only then what the devices have left behind.
  await Promise.all([browser.close(), provider.close(), cloud.close()]);
  devices.remove();
});

// On the television, by remote:

async function openSettings(remote: RemoteInHand): Promise<void> {
  // Works from a screen where "Settings" lies below the focus. It ends once the settings show "Add
  // New Provider".
  await remote.moveTo('Down', 'Settings');
  await remote.press('Enter');
  await remote.select('Playlists / Providers');
  await remote.waitFor('Add New Provider');
}

async function openSync(remote: RemoteInHand): Promise<void> {
  await openSettings(remote);
  await remote.moveTo('Down', SYNC_ROW);
  await remote.press('Enter');
  await remote.waitFor('Back');
}

/** Also gives the answer that the app asks for. */
async function choose(remote: RemoteInHand, action: string, answer?: string): Promise<void> {
  // A move that does not find its goal rejects. Turned into false, it lets choose try down first,
  // then up, and repeat both until the action can be reached.
  const isIn = (direction: 'Up' | 'Down') =>
    remote.moveTo(direction, action).then(
      () => true,
      () => false,
    );
  // While the app is at the backup by itself, it leaves little to go to.
  await expect.poll(async () => (await isIn('Down')) || (await isIn('Up')), { message: action }).toBe(true);
  await remote.press('Enter');
  // Without an answer the step ends here. Otherwise "Cancel" tells that the question is open, and
  // the answer lies to the right of it.
  if (!answer) return;
  await remote.waitFor('Cancel');
  await remote.moveTo('Right', answer);
  await remote.press('Enter');
}

/** Adds the provider "Club", and sends it to the cloud. */
async function shareClub({ page, remote }: TvInUse): Promise<void> {
  // openSettings leaves the focus on "Add New Provider", so Enter is enough to open the form.
  await openSettings(remote);
  await remote.press('Enter');
  const { url, epgUrl } = provider.accounts.m3u;
  const fields = { 'Provider Name': 'Club', 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl };
  await addProvider(remote, { kind: 'M3U Playlist', fields, keyboard: 'real' });
  await remote.waitFor('Home');
  await openSync(remote);
  await choose(remote, 'Synchronize now');
  await page.getByText(IN_STEP).waitFor();
}

// On the phone, by touch:

async function tap(page: Page, ...names: string[]): Promise<void> {
  // The names must match exactly, or "Delete" would also find "Delete profile Nordlicht". They are
  // tapped in order, each waiting for its button, so a row of names can lead through several
  // screens.
  for (const name of names) await page.getByRole('button', { name, exact: true }).tap();
}

/**
 * The tap brings the focus, and the keys then go to whatever has it. They add to a text that is
 * already there and do not replace it.
 */
async function write(page: Page, texts: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(texts)) {
    await page.getByRole('textbox', { name: label }).tap();
    await page.keyboard.type(text);
  }
}

/** Adds the provider "Cabin" in the settings, without sending it to the cloud. */
async function addCabin(page: Page): Promise<void> {
  // Two buttons in a row have this name: the first leads to the second. The address is the one
  // that "Club" has too, which a later test relies on.
  await tap(page, 'Add New Provider', 'Add New Provider');
  await page.getByText('M3U Playlist').tap();
  await write(page, { 'Provider Name': 'Cabin', 'Server URL': provider.accounts.m3u.url });
  await tap(page, 'Add Provider');
}

/** Out of sight, and back. A browser that has no screen never tells of it. */
async function turn(page: Page, visibility: 'hidden' | 'visible'): Promise<void> {
  // The property on the document hides the browser's own one. It has to be configurable, or the
  // second call could not change it again. The event comes last, for its listeners read the new
  // value.
  await page.evaluate((value) => {
    Object.defineProperty(document, 'visibilityState', { value, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  }, visibility);
}

// On both:

const readCode = (page: Page) => page.getByText(/^\d{4} \d{4}$/).innerText();

/** In the settings. */
const providerNamed = (page: Page, name: string) =>
  page.getByRole('button', { name: `Edit provider: ${name}` });

/** The television has the provider "Nordlicht" and makes the backup; the phone joins with the code that it shows. */
async function shareProviders({ page, remote }: TvInUse, { page: phone }: RunningApp): Promise<void> {
  const { url, username, password } = provider.accounts.xtream;
  const fields = { 'Provider Name': 'Nordlicht', 'Server URL': url, Username: username, Password: password };
  await addProvider(remote, { kind: 'Xtream Codes', fields, keyboard: 'real' });
  await setPin(remote);
  await declineWeather(remote);
  await remote.waitFor('Home');
  await openSync(remote);
  await choose(remote, 'Connect Google Drive');
  await remote.waitFor('Check backup');
  // The button and the answer in the question that follows have the same words.
  await choose(remote, 'Create new backup', 'Create new backup');
  await page.getByText('A separate encrypted backup was created').waitFor();
  // The button coming back shows that the screen can be used again before the pairing starts.
  await remote.waitFor('Check backup');

  // The phone asks to be paired first, because its code is what the television needs.
  await tap(phone, 'Open sync settings', 'Connect Google Drive', 'Pair this device');
  // The code is read from the phone as a person would, and typed in on the television below.
  const code = await readCode(phone);
  await choose(remote, 'Pair another device');
  await remote.moveTo('Down', 'Enter 8-digit pairing code');
  await remote.fill(code, 'real');
  // Leads from the field down over the digits, and from there to the button beside them.
  await remote.moveTo('Down', '0');
  await remote.moveTo('Right', 'Approve pairing');
  await remote.press('Enter');
  await page.getByText('Pairing approved.').waitFor();

  await phone.getByText('Pairing successful.').waitFor();
  await tap(phone, 'Back');
  // The library has loaded meanwhile, and asks before it shows itself.
  await write(phone, { 'New PIN': '1234', 'Confirm PIN': '1234' });
  await tap(phone, 'Save PIN code', 'OK');
}

test('a phone joins with eight digits, and has what the television has', async (context) => {
  const { tv, phone } = await devices.open(context);
  await tap(phone.page, 'Settings');
  await providerNamed(phone.page, 'Nordlicht').waitFor();
  // The provider was started with six channels, so this shows that the phone has loaded the
  // library and not merely got the name.
  await phone.page.getByText('Channels: 6').waitFor();
  expect([...tv.complaints, ...phone.complaints]).toEqual([]);
});

test('a change reaches the phone when it is taken up again, and the television when it starts', async (context) => {
  const { tv, phone, restartTv } = await devices.open(context);
  await tap(phone.page, 'Settings');
  // The phone must be out of sight before the television sends "Club". Its return is then the
  // moment at which it fetches the change.
  await turn(phone.page, 'hidden');
  await shareClub(tv);
  await turn(phone.page, 'visible');
  await providerNamed(phone.page, 'Club').waitFor();

  // Now the other way: the phone deletes what came from the television, and the deletion has to
  // travel like any change.
  await tap(phone.page, 'Delete profile Nordlicht', 'Delete');
  await providerNamed(phone.page, 'Nordlicht').waitFor({ state: 'hidden' });
  // It went on showing that one, whatever the television shows.
  await tap(phone.page, 'Load profile Club', 'Settings', SYNC_ROW, 'Synchronize now');
  await phone.page.getByText(IN_STEP).waitFor();
  // The television was not told of anything while it ran. It has to learn of the deletion when it
  // starts.
  const again = await restartTv();
  await openSettings(again.remote);
  // Waiting for hidden is also fulfilled when the entry was never there; "Club" in the next step
  // shows that the list has been filled.
  await providerNamed(again.page, 'Nordlicht').waitFor({ state: 'hidden' });
  await providerNamed(again.page, 'Club').waitFor();
  expect([...tv.complaints, ...again.complaints, ...phone.complaints]).toEqual([]);
});

test('what comes from the phone moves nothing on a television in use: no ring, no menu, no small player', async (context) => {
  const film = provider.catalogue.movie(0);
  const { name } = film;
  // The film needs a real stream, since the test watches whether it goes on moving.
  await prepareStreams(provider, 'movie', [film]);
  const { tv, phone } = await devices.open(context);
  const { page, remote } = tv;
  const patiently = { timeout: 60_000 };
  await page.getByText('Play', { exact: true }).waitFor();
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', name);
  await remote.press('Enter');
  await remote.select('Play');
  const viewer = new Viewer(page);
  // The controls are of use only once a picture is there.
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  // Enter brings up the controls, from which the film is made small. Escape then leads back to the
  // film's own entry, with the small player still going.
  await remote.press('Enter');
  await remote.waitFor('Pause');
  await remote.moveTo('Right', 'Minimize');
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(name);
  // The key is held until the menu appears and let go after that; a short press would open the
  // film instead.
  await page.keyboard.down('Enter');
  await page.getByText('Add to favorites').waitFor();
  await page.keyboard.up('Enter');
  // Where the focused element lies on the screen. toJSON turns the rectangle into a plain object
  // that can leave the page and be compared.
  const focused = () => page.evaluate(() => document.activeElement?.getBoundingClientRect().toJSON());
  const before = await focused();

  await phone.page.getByText(name).first().tap();
  await phone.page.getByLabel('Add to favorites').tap();
  await phone.page.getByLabel('Remove from favorites').waitFor();
  // What is in the files cannot be read here, but any change in them shows that something new was
  // sent.
  const backup = () => cloud.drive.files.map(({ content }) => content).join();
  const former = backup();
  await turn(phone.page, 'hidden');
  await turn(phone.page, 'visible');
  // The television must not look before the phone has sent its favorite, or it would find nothing
  // new.
  await expect.poll(backup, patiently).not.toBe(former);
  // As each hour does.
  await turn(page, 'visible');
  // The open menu itself changes its words, which proves that the change has arrived. Only then do
  // the next checks mean anything: same focus, and a film that still moves.
  await page.getByText('Remove from favorites').waitFor(patiently);
  expect(await focused()).toEqual(before);
  expect(await viewer.isMoving()).toBe(true);
  // The menu closes as usual, and the focus is back on the film.
  await remote.press('Escape');
  await remote.waitFor(name);
  expect([...tv.complaints, ...phone.complaints]).toEqual([]);
});

test('where automatic sync is off, the backup waits until it is asked for', async (context) => {
  const { tv, phone } = await devices.open(context);
  // Switched off on the phone alone; the television goes on sending by itself or on request.
  await tap(phone.page, 'Settings', SYNC_ROW, 'Turn off automatic sync');
  await phone.page.getByText('Automatic synchronization: Off').waitFor();
  await shareClub(tv);
  // With automatic sync off, "Club" has to be fetched by hand, and the phone confirms that the
  // version from the drive shall replace its own.
  await tap(phone.page, 'Check backup', 'Restore backup', 'Use Google Drive version');
  await phone.page.getByText('Provider settings were restored from Google Drive.').waitFor();
  await tap(phone.page, 'Back');
  await providerNamed(phone.page, 'Club').waitFor();
  expect([...tv.complaints, ...phone.complaints]).toEqual([]);
});

test('a playlist that was typed in on both is one provider, and nobody is asked', async (context) => {
  const { tv, phone } = await devices.open(context);
  await shareClub(tv);
  await tap(phone.page, 'Settings');
  // "Cabin" has the same address as "Club" but another name, and the phone has not yet heard of
  // "Club".
  await addCabin(phone.page);
  await tap(phone.page, 'Settings');
  await turn(phone.page, 'hidden');
  await turn(phone.page, 'visible');
  await providerNamed(phone.page, 'Club').waitFor();
  // One entry is left, under the name from the backup. Two entries, or a question, would make this
  // or the step before fail.
  await providerNamed(phone.page, 'Cabin').waitFor({ state: 'hidden' });
  expect([...tv.complaints, ...phone.complaints]).toEqual([]);
});

test('when a provider gets another address on each, the person decides that, and nothing else', async (context) => {
  const { tv, phone, restartTv } = await devices.open(context);
  const { page, remote } = tv;
  await shareClub(tv);
  await tap(phone.page, 'Settings');
  // Both devices must have "Club" with the same address first. Without that common state, the
  // later edits would not be two changes to one provider.
  await turn(phone.page, 'hidden');
  await turn(phone.page, 'visible');
  await providerNamed(phone.page, 'Club').waitFor();

  // shareClub left the television in the sync settings. One step back, the focus is on their row,
  // and the providers lie above it.
  await remote.press('Escape');
  await remote.waitFor(SYNC_ROW);
  await remote.moveTo('Up', 'Edit provider: Club');
  await remote.press('Enter');
  await remote.moveTo('Down', 'Provider URL for Club');
  await remote.fill('?from=tv', 'real');
  await remote.moveTo('Down', 'Reset');
  await remote.moveTo('Right', 'Save');
  await remote.press('Enter');
  await page.getByText('Provider updated.').waitFor();
  await remote.select('OK');
  await remote.moveTo('Down', SYNC_ROW);
  await remote.press('Enter');
  // Where it was left.
  await remote.select('Synchronize now');
  // The television's address must be in the drive before the phone changes its own, so that it is
  // the phone that finds the two at odds.
  await page.getByText(IN_STEP).waitFor();

  await providerNamed(phone.page, 'Club').tap();
  const { url } = provider.accounts.m3u;
  const field = 'Provider URL for Club';
  // Playwright's fill replaces the whole text, so the address is written out in full.
  await phone.page.getByRole('textbox', { name: field }).fill(`${url}?from=phone`);
  await tap(phone.page, 'Save', 'OK', SYNC_ROW);
  await phone.page.getByText('The login of "Club" was changed both here and on another device.').waitFor();
  await tap(phone.page, 'Use this device’s data');
  // The same words stand on the page and in the question, so the search keeps to the dialog.
  const question = phone.page.getByRole('dialog');
  await question.getByText('The login of "Club" is taken from this device.').waitFor();
  await question.getByText('Use this device’s data', { exact: true }).tap();
  await phone.page.getByText(SAVED).waitFor();

  const again = await restartTv();
  await openSettings(again.remote);
  await again.remote.moveTo('Down', 'Edit provider: Club');
  await again.remote.press('Enter');
  // The phone's address won, and the television shows it after a restart without asking again.
  await again.page.getByRole('button', { name: field }).getByText(`${url}?from=phone`).waitFor();
  expect([...tv.complaints, ...again.complaints, ...phone.complaints]).toEqual([]);
});

test('a new key shuts the television out until it has joined again', async (context) => {
  const { tv, phone } = await devices.open(context);
  // The phone makes the new key, so it keeps its access, while the television still holds the
  // former one.
  await tap(phone.page, 'Settings', SYNC_ROW, 'Advanced actions', 'Rotate encryption key');
  await phone.page.getByText('Other devices must pair again.').waitFor();
  await tap(phone.page, 'Back');
  // Gives the phone something that waits to be sent, which matters for the code further down.
  await addCabin(phone.page);

  await openSync(tv.remote);
  await tv.page.getByText('this device is not paired with it').waitFor();
  // This time the television is the one that asks to join, so it shows the code and the phone
  // approves it.
  await choose(tv.remote, 'Pair this device', 'Use Google Drive version');
  await tv.remote.waitFor('Cancel pairing');
  const first = await readCode(tv.page);
  // Picked up for the code, it sends what has waited, and the television has to show another one.
  await turn(phone.page, 'hidden');
  await turn(phone.page, 'visible');
  // The first code has to be gone before reading, or the old digits could be picked up once more.
  await tv.page.getByText(first).waitFor({ state: 'hidden' });
  // "1234 5678" becomes "12345678", and spreading it below gives eight names, so each digit is one
  // tap on the phone's keypad.
  const digits = (await readCode(tv.page)).replace(' ', '');
  await tap(phone.page, 'Settings', SYNC_ROW, 'Pair another device', ...digits, 'Approve pairing');
  await phone.page.getByText('Pairing approved.').waitFor();
  await tv.page.getByText('Pairing successful.').waitFor();
  await tv.remote.waitFor('Pair another device');
  expect([...tv.complaints, ...phone.complaints]).toEqual([]);
});

test('a deleted backup takes nothing from either device, and a new one can be made', async (context) => {
  const { tv, phone } = await devices.open(context);
  await openSync(tv.remote);
  await choose(tv.remote, 'Advanced actions');
  // The second text answers the question whether the backup shall really go.
  await choose(tv.remote, 'Delete Google Drive backup', 'Delete Google Drive backup');
  await tv.page.getByText('The encrypted backup in Google Drive was deleted.').waitFor();

  // The phone was not told of the deletion. It finds out when its sync settings are opened, and
  // offers to make a new backup.
  await tap(phone.page, 'Settings', SYNC_ROW, 'Create new backup');
  await phone.page.getByRole('dialog').getByText('Create new backup', { exact: true }).tap();
  await phone.page.getByText('A separate encrypted backup was created').waitFor();
  await tap(phone.page, 'Back');
  // Neither device may have taken the missing backup for a deletion of its providers.
  await providerNamed(phone.page, 'Nordlicht').waitFor();
  await tv.remote.press('Escape');
  await providerNamed(tv.page, 'Nordlicht').waitFor();
  expect([...tv.complaints, ...phone.complaints]).toEqual([]);
});

test('a new television takes over a backup from before they were encrypted', async (context) => {
  // A login in plain text, as the old form of the backup had it.
  const account = { id: 'old', name: 'Nordlicht', type: 'xtream', ...provider.accounts.xtream };
  const exportedAt = '2024-05-01T12:00:00.000Z';
  const plain = { schemaVersion: 1, exportedAt, profiles: [account], libraryCustomization: {} };
  // The drive is shared by all tests here, so what former ones left has to go before the old file
  // is put in.
  cloud.drive.clear();
  cloud.drive.add('velmora-provider-sync.json', JSON.stringify(plain));

  // A device that has never been used, with no provider and no PIN, unlike those from
  // devices.open.
  const { page, remote, complaints } = await createHousehold(browser, context, writeClient)();
  await remote.waitFor('Add New Provider');
  await remote.press('ArrowDown');
  await remote.moveTo('Right', 'Open sync settings');
  await remote.press('Enter');
  await remote.waitFor('Back');
  // The first page that asks for consent is closed without an answer.
  const pagesSeen = () => cloud.requests.filter((request) => request.startsWith('GET /o/oauth2/')).length;
  // Earlier tests have asked for consent too, so the pages are counted from here.
  const before = pagesSeen();
  // Now a consent page stays without an answer until somebody gives one. The count must rise by
  // one before the setting goes back, or that first page would be answered at once.
  cloud.signIn.consent = 'person';
  await choose(remote, 'Connect Google Drive');
  await expect.poll(pagesSeen).toBe(before + 1);
  cloud.signIn.consent = 'always';
  // The focus is still on the button, so Enter asks for consent anew, and this time it is given.
  await remote.press('Enter');
  await remote.waitFor('Check backup');
  await choose(remote, 'Migrate older backup');
  await page.getByText('The older backup was migrated').waitFor();
  await remote.waitFor('Check backup');
  await remote.press('Escape');
  await remote.waitFor('Add New Provider');
  await remote.moveTo('Up', 'Load profile Nordlicht');
  await remote.press('Enter');
  // Loading the profile leads through the first steps, which this television has not done yet.
  await setPin(remote);
  await declineWeather(remote);
  await remote.waitFor('Home');
  const { password } = provider.accounts.xtream;
  // The old file held the password in plain text. None may hold it now, so this fails both if that
  // file is still there and if the new one is not encrypted.
  expect(cloud.drive.files.filter(({ content }) => content.includes(password))).toEqual([]);
  expect(complaints).toEqual([]);
});
