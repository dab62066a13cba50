import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page as browserPage } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { NavigationStack } = await import('../../ui/ui');
const { IPTVCustomizationActionsContext, IPTVCustomizationStateContext } = await import(
  '../../state/contexts/iptvContexts'
);
const { SettingsScreenBase } = await import('./SettingsScreenBase');

const Home = () => (
  <IPTVCustomizationStateContext value={{ libraryCustomization: { profiles: {} } } as never}>
    <IPTVCustomizationActionsContext value={{} as never}>
      <SettingsScreenBase isActive onReturnToSidebar={() => {}} />
    </IPTVCustomizationActionsContext>
  </IPTVCustomizationStateContext>
);
const ROUTES = [{ name: 'Home', component: Home }];

test('a mouse, which cannot push the categories along, goes by the arrows to the last one and back', async () => {
  await browserPage.viewport(400, 800);
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; position: relative; height: 800px';
  const root = createRoot(page);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[]}>
        <NavigationStack routes={ROUTES} />
      </ShellStage>,
    ),
  );
  await expect.poll(() => page.textContent).toContain('Playback');
  const tabs = () => [...page.querySelectorAll<HTMLElement>('[role=tab]')];
  const selected = () => tabs().findIndex(({ ariaSelected }) => ariaSelected === 'true');
  /** The category below an arrow: pressing there opens it. */
  const neighbour = (side: 'left' | 'right') => {
    const arrow = [...page.querySelectorAll('*')].find(
      ({ textContent }) => textContent === `chevron_${side}`,
    );
    if (!arrow) return undefined;
    const { left, right, top, bottom } = arrow.getBoundingClientRect();
    return document
      .elementFromPoint((left + right) / 2, (top + bottom) / 2)
      ?.closest<HTMLElement>('[role=tab]');
  };
  for (const [side, last, isFurther] of [
    ['right', 4, (tab: number) => tab > selected()],
    ['left', 0, (tab: number) => tab >= 0 && tab < selected()],
  ] as const) {
    while (selected() !== last) {
      await expect.poll(() => isFurther(tabs().indexOf(neighbour(side)!))).toBe(true);
      flushSync(() => neighbour(side)?.click());
    }
  }
  root.unmount();
});
