/*
 * Runs the sync screen in a real browser as a phone without a remote, and checks that touch and
 * the pairing entry bring the lower controls into sight. Each test opens the screen with a
 * scripted sync in a fixed frame, and the frame is removed afterwards.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { cdp, type Locator, page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

// Has to come before the imports below. Static imports would be evaluated ahead of this call, so
// modules that read the device while loading would miss it.
installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { ScriptedProviderSync, SYNC_STATUS } = await import('../../../tests/stage/ScriptedProviderSync');
const { SyncStage } = await import('../../../tests/stage/SyncStage');
const { NavigationStack } = await import('../../ui/ui');
const { ProviderSyncScreenTV } = await import('./ProviderSyncScreenTV');

/**
 * Does nothing until open replaces it, so the cleanup also works if a test fails early.
 */
let unmount = () => {};
afterEach(() => unmount());

async function open(): Promise<void> {
  // The height of 600 is the one that isInSight compares with; change both together.
  await page.viewport(400, 600);
  const sync = new ScriptedProviderSync(SYNC_STATUS.ready, true);
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'display: flex; position: fixed; inset: 0';
  const root = createRoot(frame);
  unmount = () => {
    root.unmount();
    frame.remove();
  };
  const routes = [{ name: 'Sync', component: () => <ProviderSyncScreenTV runtime={sync.runtime} /> }];
  // Renders at once, so the screen is in the document when open returns.
  flushSync(() =>
    root.render(
      <SyncStage sync={sync}>
        <NavigationStack routes={routes} />
      </SyncStage>,
    ),
  );
}

/**
 * Looks at the lower edge only.
 */
const isInSight = (control: Locator) => control.element().getBoundingClientRect().bottom < 600;

test('under a finger the page scrolls to the actions at its end', async () => {
  await open();
  const more = page.getByText('Advanced actions');
  await expect.element(more).toBeInTheDocument();
  expect(isInSight(more)).toBe(false);
  // A touchEnd carries no points, hence the optional y.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    cdp().send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 150, y }] });
  await touch('touchStart', 500);
  // The finger goes from 500 up to 60 in steps of 20, a drag of 440 pixels.
  for (let y = 480; y > 40; y -= 20) await touch('touchMove', y);
  await touch('touchEnd');
  await expect.poll(() => isInSight(more)).toBe(true);
});

test('the keys for a code that is to be typed come into sight', async () => {
  await open();
  await page.getByText('Pair another device').click();
  await expect.poll(() => isInSight(page.getByText('Approve pairing'))).toBe(true);
});
