import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { ScriptedProviderSync, SYNC_STATUS } = await import('../../../tests/stage/ScriptedProviderSync');
const { SyncStage } = await import('../../../tests/stage/SyncStage');
const { NavigationStack } = await import('../../ui/ui');
const { ProviderSyncScreenTV } = await import('./ProviderSyncScreenTV');

test('under a finger the page scrolls to the actions at its end', async () => {
  await page.viewport(400, 600);
  const sync = new ScriptedProviderSync(SYNC_STATUS.ready, true);
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'display: flex; position: fixed; inset: 0';
  const root = createRoot(frame);
  const routes = [{ name: 'Sync', component: () => <ProviderSyncScreenTV runtime={sync.runtime} /> }];
  flushSync(() =>
    root.render(
      <SyncStage sync={sync}>
        <NavigationStack routes={routes} />
      </SyncStage>,
    ),
  );
  const more = page.getByText('Advanced actions');
  const isInSight = () => (more.element() as HTMLElement).getBoundingClientRect().bottom < 600;
  await expect.element(more).toBeInTheDocument();
  expect(isInSight()).toBe(false);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    cdp().send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 150, y }] });
  await touch('touchStart', 500);
  for (let y = 480; y > 40; y -= 20) await touch('touchMove', y);
  await touch('touchEnd');
  await expect.poll(isInSight).toBe(true);
  root.unmount();
});
