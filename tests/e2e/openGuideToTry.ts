import type { Page } from 'playwright';
import type { ExpectStatic } from 'vitest';
import { CATEGORY_TO_TRY } from '../provider/CatalogueToTry';
import type { RemoteInHand } from './RemoteInHand';

/** From the home screen to the guide of the streams to try: the focus is on the button above its channels. */
export async function openGuideToTry(page: Page, remote: RemoteInHand, expect: ExpectStatic): Promise<void> {
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await expect.poll(focused, { timeout: 60_000 }).toMatch(/^UK: /);
  await remote.press('ArrowLeft');
  await expect.poll(focused).toMatch(/^Select category/);
  await remote.hold('ArrowDown', `Select category ${CATEGORY_TO_TRY}`);
  await remote.press('Enter');
  await remote.waitFor('Transport stream');
  await remote.press('ArrowUp');
  await remote.moveTo('Right', 'EPG grid view');
  await remote.press('Enter');
  await remote.waitFor('EPG grid view');
}
