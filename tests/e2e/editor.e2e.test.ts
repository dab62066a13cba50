import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import type { Page } from 'playwright';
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
async function openPanel(context: TestContext) {
  const [first] = channelsOfCategory() as [Channel];
  const { page, remote } = await homes.open(context);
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

/** The person with the laptop. */
async function openBrowser(context: TestContext, address: string): Promise<Page> {
  const laptop = await homes.browser.newContext({ viewport: { width: 1280, height: 800 }, locale: 'en-GB' });
  context.onTestFinished(() => laptop.close());
  const page = await laptop.newPage();
  await page.goto(address);
  return page;
}

const ask = (laptop: Page) => laptop.getByRole('button', { name: 'Request TV approval' }).click();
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
  await laptop.mouse.move(top.x + 40, top.y + 4, { steps: 8 });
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
  await other.getByText('Request failed. Try again.').waitFor();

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
  await remote.waitFor(`${channels[0]?.name}, position 2 of ${channels.length}`);
});

test('a browser that is turned away, or that nobody minds, can ask again', async (context) => {
  const { tv, remote, address } = await openPanel(context);
  const laptop = await openBrowser(context, address);
  await ask(laptop);
  await codeOn(tv);
  await remote.select('Reject');
  await laptop.getByText(ENDED).waitFor();
  await remote.waitFor('Stop and return');
  await tv.clock.install();
  await ask(laptop);
  await codeOn(tv);
  await remote.waitFor('Reject');
  await tv.clock.fastForward('02:01');
  await laptop.getByText(ENDED).waitFor();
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
