import type { Page } from 'playwright';
import { test } from 'vitest';
import { LOCKED_CHANNELS_KEY } from '../../src/core/storage/storageKeys';
import { buildLibraryKey } from '../../src/library/keys/libraryKey';
import type { Channel } from '../provider/catalogue';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';

const homes = furnishHomes();

/** For so long the list takes a press for the echo of the one that led to it. */
const ECHO_MS = 1000;
const patiently = { timeout: 60_000 };
function channelsOf(category: string): Channel[] {
  const { catalogue } = homes.provider;
  return Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index)).filter(
    (channel) => channel.category.name === category,
  );
}

test.concurrent('to a channel of the third category, one further, and back to that one', async (context) => {
  const { expect } = context;
  const [first, second, third] = channelsOf('DE | General') as [Channel, Channel, Channel];
  await prepareStreams(homes.provider, 'live', [second, third]);
  const { page, remote, viewer } = await homes.open(context);
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(channelsOf('UK | General')[0]?.name as string);
  await remote.press('ArrowLeft');
  await remote.waitFor('Select category UK | General');
  await remote.press('ArrowDown', 'ArrowDown');
  await remote.select('Select category DE | General');
  await remote.waitFor(first.name);
  await remote.press('ArrowDown');
  await remote.waitFor(second.name);
  await page.waitForTimeout(ECHO_MS);
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: second.name });
  await remote.press('PageUp');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: third.name });
  await remote.press('Escape');
  await remote.waitFor(third.name);
});

test.concurrent('a locked channel wants the PIN, and plays with the press after it', async (context) => {
  const [locked] = channelsOf('UK | General') as [Channel];
  const { remote, page } = await homes.open(context, {
    change(store) {
      const profile = store
        .prepare("SELECT value FROM items WHERE key = 'vl.v4.current-provider'")
        .pluck()
        .get();
      const keys = JSON.stringify([buildLibraryKey(String(profile), 'live', locked.id)]);
      store.prepare('INSERT INTO items (key, value) VALUES (?, ?)').run(LOCKED_CHANNELS_KEY, keys);
    },
  });
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(locked.name);
  const card = page.getByTestId('unlock-channel');
  await page.waitForTimeout(ECHO_MS);
  await remote.press('Enter');
  await remote.waitFor('PIN Code');
  await remote.fill('2222', 'on screen');
  await card.getByText('Incorrect PIN code.').waitFor();
  await remote.press('1', '1', '1', '1');
  await remote.select('Unlock');
  await remote.waitFor(locked.name);
  await remote.press('Enter');
  await page.getByTestId('player-info-bar').waitFor();
});

test.concurrent('a channel sent to the top of its category is seen there', async (context) => {
  const { expect } = context;
  const channels = channelsOf('UK | General');
  const [first, second, third] = channels as [Channel, Channel, Channel];
  const { page, remote } = await homes.open(context);
  const holdEnter = () => page.keyboard.press('Enter', { delay: 800 });
  const placeOf = ({ name }: Channel, place: number) => `${name}, position ${place} of ${channels.length}`;
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(first.name);
  await remote.moveTo('Down', third.name);
  await page.waitForTimeout(ECHO_MS);
  await holdEnter();
  await remote.select(placeOf(third, 3));
  await page.getByText('Picked up').waitFor();
  await remote.press('ArrowRight');
  await remote.select('Beginning');
  await remote.select(placeOf(first, 1));
  await remote.waitFor(placeOf(third, 1));
  await remote.press('Escape');
  await remote.waitFor(third.name);
  // On a busy computer the list is a moment behind the order.
  const isAbove = (text: string) => text.indexOf(third.name) < text.indexOf(first.name);
  await expect.poll(async () => isAbove(await page.innerText('body'))).toBe(true);
  await remote.press('ArrowDown');
  await remote.waitFor(first.name);
  await remote.press('ArrowDown');
  await remote.waitFor(second.name);

  await holdEnter();
  await remote.waitFor(placeOf(second, 3));
  await remote.press('ArrowRight');
  await remote.moveTo('Down', `Actions for ${second.name}`);
  await remote.press('Enter');
  await page.getByTestId('library-action-menu-sheet').getByText(second.name).waitFor();
  await remote.press('Escape');
  await remote.waitFor(second.name);
});

test.concurrent('on a phone a held channel leads to the order, where buttons move it', async (context) => {
  const { expect } = context;
  const [first, , third] = channelsOf('UK | General') as [Channel, Channel, Channel];
  const { page } = await homes.open(context, { device: 'phone' });
  const text = (name: string) => page.getByText(name, { exact: true }).filter({ visible: true }).first();
  await text('Live-TV').tap();
  await text('UK | General').tap();
  await text(third.name).waitFor();
  await holdFinger(page, await text(third.name).boundingBox());
  await text(`Actions for ${third.name}`).waitFor();
  expect(await page.getByText('Picked up').count(), 'the finger that lifts presses nothing').toBe(0);
  await text(third.name).tap();
  await text('Picked up').waitFor();
  await text('Beginning').tap();
  await text(first.name).tap();
  await page.getByLabel(`${third.name}, position 1 of`).waitFor();
  await text('Back').tap();
  const top = async (name: string) => (await text(name).boundingBox())?.y ?? 0;
  await expect.poll(async () => (await top(third.name)) < (await top(first.name))).toBe(true);
});

async function holdFinger(page: Page, place: { x: number; y: number } | null): Promise<void> {
  const touchPoints = [{ x: (place?.x ?? 0) + 10, y: (place?.y ?? 0) + 10 }];
  const session = await page.context().newCDPSession(page);
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await page.waitForTimeout(800);
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}
