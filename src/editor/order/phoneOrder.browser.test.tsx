/*
 * Plays a whole move by touch on the real sort screen, with a stage library of 250 rows behind it:
 * pick a row up, choose the end with a button, drop it. It guards the rule that a tap while a row
 * is held only drops it, at the place chosen before.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { LibraryToEdit } from '../../../tests/stage/LibraryToEdit';

// Has to come before the dynamic imports, so that the screen is loaded as on a phone.
installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { EditorStage } = await import('../../../tests/stage/EditorStage');
const { rootNavigation } = await import('../../ui/ui');
const { LibrarySortScreen } = await import('./LibrarySortScreen');

test('under a finger a row goes where the buttons say, whichever row is tapped', async () => {
  await page.viewport(400, 800);
  const library = new LibraryToEdit(250);
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'display: flex; position: fixed; inset: 0';
  const routes = [
    { name: 'Home', component: () => null },
    { name: 'LibrarySort', component: LibrarySortScreen },
  ];
  const root = createRoot(frame);
  flushSync(() => root.render(<EditorStage library={library} routes={routes} />));
  rootNavigation.navigate('LibrarySort', { scope: { kind: 'favorites' } });

  await page.getByText('Title 3', { exact: true }).click();
  await expect.element(page.getByText('Picked up')).toBeVisible();
  await page.getByText('End', { exact: true }).click();
  // The tap falls on row 249, but it does not choose the place. Had it done so, row 3 would stand
  // next to 249 and not behind 250.
  await page.getByText('Title 249', { exact: true }).click();
  await expect.poll(() => library.order.slice(-2)).toEqual(['250', '3']);
  await expect.element(page.getByText('Actions for Title 3')).toBeVisible();
  root.unmount();
});
