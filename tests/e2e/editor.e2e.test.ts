import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import type Database from 'better-sqlite3';
import type { BrowserContextOptions, Page } from 'playwright';
import { type TestContext, test } from 'vitest';
import { findPrivateAddress } from '../../host/editor/findPrivateAddress';
import type { Channel } from '../provider/catalogue';
import { furnishHomes } from './furnishHomes';
import type { RemoteInHand } from './RemoteInHand';

// A machine without a home network can at least reach itself.
process.env.VELMORA_HOME_ADDRESS ??= findPrivateAddress() ?? '127.0.0.1';
/** So many that a category has more than one page. */
const homes = furnishHomes({ size: { channels: 990 } });

const ENDED = 'Session ended. Start a new session on the TV.';
const REFUSED = 'Request failed. Try again.';
const CATEGORY = 'UK | General';
/** For so long the list takes a press for the echo of the one that led to it. */
const ECHO_MS = 1000;

function channelsOfCategory(): Channel[] {
  const { catalogue } = homes.provider;
  return Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index)).filter(
    (channel) => channel.category.name === CATEGORY,
  );
}

/** On the television, from a channel to the panel with the address. */
async function openPanel(context: TestContext, change?: (store: Database.Database) => void) {
  const [first] = channelsOfCategory() as [Channel];
  const { page, remote } = await homes.open(context, { change });
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(first.name);
  await page.waitForTimeout(ECHO_MS);
  await page.keyboard.press('Enter', { delay: 800 });
  await remote.waitFor(`${first.name}, position 1 of ${channelsOfCategory().length}`);
  await remote.press('ArrowRight');
  await remote.moveTo('Down', 'Edit in browser');
  await remote.press('Enter');
  await remote.select('Start browser session');
  await remote.waitFor('Stop and return');
  const address = await page.getByText(/^http:\/\/[\d.]+:\d+$/).innerText();
  return { tv: page, remote, address };
}

const LAPTOP = { viewport: { width: 1280, height: 800 } };
const PHONE = { viewport: { width: 400, height: 800 }, hasTouch: true, isMobile: true };

/** The person beside the television. */
async function openBrowser(
  context: TestContext,
  address: string,
  device: BrowserContextOptions = LAPTOP,
): Promise<Page> {
  const browser = await homes.browser.newContext({ ...device, locale: 'en-GB' });
  context.onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto(address);
  return page;
}

/** Many people press twice. */
const ask = (laptop: Page) => laptop.getByRole('button', { name: 'Request TV approval' }).dblclick();
const codeOn = (page: Page) => page.getByText(/^[0-9A-F]{6}$/).innerText();

async function approve(remote: RemoteInHand): Promise<void> {
  await remote.waitFor('Reject');
  await remote.press('ArrowRight');
  await remote.select('Approve');
}

test('a channel is dragged to the top on a laptop, and stands there on the television', async (context) => {
  const { expect } = context;
  const [first, , third] = channelsOfCategory() as [Channel, Channel, Channel];
  const { tv, remote, address } = await openPanel(context);
  const laptop = await openBrowser(context, address);
  await ask(laptop);
  expect(await codeOn(laptop)).toBe(await codeOn(tv));
  await approve(remote);

  const row = (name: string) => laptop.getByRole('listitem').filter({ hasText: name });
  await row(CATEGORY).getByRole('button', { name: 'Open' }).click();
  await row(third.name).waitFor();
  // The page may load anew: the television has let this browser in.
  await laptop.reload();
  await row(CATEGORY).getByRole('button', { name: 'Open' }).click();
  const handle = await row(third.name)
    .getByRole('button', { name: /^Move UK/ })
    .boundingBox();
  const top = await row(first.name).boundingBox();
  if (!handle || !top) throw new Error('The rows cannot be seen');
  await laptop.mouse.move(handle.x + handle.width / 2, handle.y + handle.height / 2);
  await laptop.mouse.down();
  await laptop.mouse.move(top.x + 40, top.y + top.height - 4, { steps: 8 });
  await laptop.mouse.up();
  await expect.poll(() => laptop.getByRole('listitem').first().innerText()).toContain(third.name);

  // The same with nothing but the keyboard: down by one place.
  await row(third.name)
    .getByRole('button', { name: /^Move UK/ })
    .press('Enter');
  await laptop.keyboard.press('ArrowDown');
  await laptop.getByText('Move to position 2').waitFor({ state: 'attached' });
  await laptop.keyboard.press('Enter');
  await expect.poll(() => laptop.getByRole('listitem').first().innerText()).toContain(first.name);
  await row(third.name)
    .getByRole('button', { name: /^Move UK/ })
    .press('Enter');
  await row(third.name).getByRole('button', { name: 'Move to start' }).click();
  await expect.poll(() => laptop.getByRole('listitem').first().innerText()).toContain(third.name);
  await row(third.name)
    .getByRole('button', { name: `Add ${third.name} to favorites` })
    .click();
  await row(third.name)
    .getByRole('button', { name: `Remove ${third.name} from favorites` })
    .waitFor();

  const other = await openBrowser(context, address);
  await ask(other);
  await other.getByText(REFUSED).waitFor();

  await remote.select('Stop and return');
  await remote.waitFor(`${first.name}, position 2 of ${channelsOfCategory().length}`);
  await remote.press('ArrowUp');
  await remote.waitFor(`${third.name}, position 1 of ${channelsOfCategory().length}`);
  await laptop.getByText(ENDED).waitFor();
});

test('a long category is ordered with nothing but the keyboard', async (context) => {
  const { expect } = context;
  const channels = channelsOfCategory();
  const last = channels.length - 1;
  const { remote, address } = await openPanel(context);
  const laptop = await openBrowser(context, address);
  await ask(laptop);
  await approve(remote);
  const button = (name: string) => laptop.getByRole('button', { name, exact: true });
  const focused = async (name: string) => {
    const focus = laptop.locator(':focus');
    await expect
      .poll(async () => (await focus.getAttribute('aria-label')) ?? (await focus.innerText()))
      .toBe(name);
  };

  await button(`Open: ${CATEGORY}`).press('Enter');
  await focused(CATEGORY);
  const rows = laptop.getByRole('listitem');
  /** Above the bar at the bottom. */
  const isSeen = (place: number) =>
    rows.nth(place).evaluate((row) => {
      const { top, bottom } = row.getBoundingClientRect();
      return top >= 0 && bottom <= document.querySelector('footer')!.getBoundingClientRect().top;
    });
  await button(`Move ${channels[0]?.name}`).press('Enter');
  for (let place = 1; place <= 15; place += 1) await laptop.keyboard.press('ArrowDown');
  expect([await isSeen(0), await isSeen(15)]).toEqual([false, true]);
  await laptop.keyboard.press('Enter');
  await expect.poll(() => rows.nth(15).innerText()).toContain(channels[0]?.name);
  await focused(`Move ${channels[0]?.name}`);
  expect(await isSeen(15)).toBe(true);

  for (let first = 101; first <= channels.length; first += 100) {
    await button('Next page').press('Enter');
    await laptop.getByText(new RegExp(`^${first}–`)).waitFor();
  }
  await focused('Next page');
  await button(`Move ${channels[last]?.name}`).press('Enter');
  await laptop.keyboard.press('Tab');
  await focused('Move to start');
  await laptop.keyboard.press('Enter');
  await focused(`Move ${channels[last - 1]?.name}`);

  // Quicker than the television answers.
  const hearts = laptop.getByRole('button', { name: /^Add .* to favorites$/ });
  const count = await hearts.count();
  await hearts.evaluateAll((all) => {
    for (const heart of all.slice(-3)) (heart as HTMLElement).click();
  });
  await expect.poll(() => hearts.count()).toBe(count - 3);

  await button('‹ Categories').press('Enter');
  await focused(`Open: ${CATEGORY}`);
  await remote.select('Stop and return');
  await remote.waitFor(`${channels[0]?.name}, position 17 of ${channels.length}`);
});

/** A second provider, whose library has not been loaded. */
function addCabin(store: Database.Database): void {
  const read = store.prepare("SELECT value FROM items WHERE key = 'vl.v4.providers'").pluck();
  const cabin = { id: 'cabin', name: 'Cabin', type: 'm3u', url: homes.provider.accounts.m3u.url };
  const profiles = JSON.stringify([...JSON.parse(String(read.get())), cabin]);
  store.prepare("UPDATE items SET value = ? WHERE key = 'vl.v4.providers'").run(profiles);
}

test('a phone finds every provider and the favourites, and gets over a lost connection', async (context) => {
  const { expect } = context;
  const [first, second] = channelsOfCategory() as [Channel, Channel];
  const { remote, address } = await openPanel(context, addCabin);
  const phone = await openBrowser(context, address, PHONE);
  await ask(phone);
  await approve(remote);
  const tap = (name: string) => phone.getByRole('button', { name, exact: true }).tap();
  const rows = () => phone.locator('li .title').allInnerTexts();

  await phone.getByLabel('Provider').selectOption('Cabin');
  await phone.getByText('No items on this page').waitFor();
  await phone.getByLabel('Provider').selectOption('tv');
  await tap(`Open: ${CATEGORY}`);
  for (const { name } of [first, second]) {
    await tap(`Add ${name} to favorites`);
    await phone.getByRole('button', { name: `Remove ${name} from favorites` }).waitFor();
  }
  await tap('Favorites');
  await expect.poll(rows).toEqual([second.name, first.name]);
  await tap(`Move ${first.name}`);
  await tap('Move to start');
  await expect.poll(rows).toEqual([first.name, second.name]);
  await tap(`Remove ${second.name} from favorites`);
  await expect.poll(rows).toEqual([first.name]);

  await phone.context().setOffline(true);
  await phone.getByText('Connection lost. Try again or end the session.').waitFor();
  await phone.context().setOffline(false);
  await phone.getByText('Connected to your TV').waitFor();
  await tap('End session');
  await remote.waitFor('Start browser session');
});

test('a browser that is turned away, or that nobody minds, can ask again', async (context) => {
  const { tv, remote, address } = await openPanel(context);
  const laptop = await openBrowser(context, address);
  await ask(laptop);
  await codeOn(tv);
  await remote.select('Reject');
  await laptop.getByText(REFUSED).waitFor();
  await remote.waitFor('Stop and return');
  await tv.clock.install();
  await ask(laptop);
  await codeOn(tv);
  await remote.waitFor('Reject');
  await tv.clock.fastForward('02:01');
  await laptop.getByText(REFUSED).waitFor();
  await remote.waitFor('Stop and return');
});

test('a television that loses its network lets nobody in any more', async (context) => {
  const { tv, remote, address } = await openPanel(context);
  const laptop = await openBrowser(context, address);
  const { networkInterfaces } = os;
  context.onTestFinished(() => {
    os.networkInterfaces = networkInterfaces;
    syncBuiltinESMExports();
  });
  os.networkInterfaces = () => ({});
  syncBuiltinESMExports();
  await tv.getByText('Session ended. Access has been revoked.').waitFor();
  await remote.waitFor('Start browser session');
  await ask(laptop);
  await laptop.getByText('Cannot connect. Check the address on your TV.').waitFor();
});
