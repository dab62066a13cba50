import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { WelcomeScreen } = await import('./WelcomeScreen');

test('a finger finds back from the first form to the other ways to begin', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[]}>
        <WelcomeScreen syncCard="Restore" />
      </ShellStage>,
    ),
  );
  await expect.poll(() => page.textContent).toContain('Restore');
  const tap = (label: string) => {
    const buttons = [...page.querySelectorAll<HTMLElement>('[role=button], button')];
    flushSync(() => buttons.find(({ textContent }) => textContent === label)?.click());
  };
  tap('Add New Provider');
  expect(page.textContent).not.toContain('Restore');
  tap('Back');
  expect(page.textContent).toContain('Restore');
  root.unmount();
});
