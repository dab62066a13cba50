import type { Page } from 'playwright';
import { type TestContext, test } from 'vitest';
import { createHousehold } from './createHousehold';
import { furnishHomes } from './furnishHomes';
import { OutlineWatch } from './OutlineWatch';

const homes = furnishHomes();

/** Presses the keys one by one, and looks after each whether the outline is whole. */
async function walk({ expect }: TestContext, page: Page, keys: readonly string[]): Promise<void> {
  const watch = new OutlineWatch(homes.browser, page);
  for (const [step, key] of keys.entries()) {
    await page.keyboard.press(key);
    await expect.poll(() => watch.findCut(), { message: `step ${step}, ${key}` }).toBeNull();
  }
  await watch.close();
}

const [up, down, left, right] = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];

test.concurrent('the outline is whole on the way through the form and over the keyboard', async (context) => {
  const { page, remote } = await createHousehold(homes.browser, context)();
  await remote.waitFor('Add New Provider');
  const keyboard = ['Enter', left, up, up, up, right, 'Escape'];
  await walk(context, page, ['Enter', down, ...keyboard, down, ...keyboard, down, down, down, right, up, up]);
});

test.concurrent('the outline is whole everywhere on the home screen', async (context) => {
  const { page, remote } = await homes.open(context);
  await walk(context, page, [...Array(9).fill(down), 'Enter', 'Escape']);
  await remote.moveTo('Up', 'Home');
  await walk(context, page, [right, down, ...Array(8).fill(right), up, down, down]);
});
