import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { pressRemoteKey, useHardwareBack } = await import('../../ui/ui');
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

const left: string[] = [];

function Home() {
  useHardwareBack(() => left.push('home') > 0);
  return <WelcomeScreen />;
}

test('Escape leads from the form for a further provider to the list, and what was typed is kept', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  const profile = { id: 'club', name: 'Club', type: 'm3u', url: 'http://tv.example/list.m3u' } as const;
  flushSync(() =>
    root.render(
      <ShellStage profiles={[profile]}>
        <Home />
      </ShellStage>,
    ),
  );
  const open = () => {
    const button = [...page.querySelectorAll<HTMLElement>('[role=button], button')].find(
      ({ textContent }) => textContent === 'Add New Provider',
    );
    flushSync(() => button?.click());
  };
  const name = () => page.querySelector<HTMLInputElement>('input');
  await expect.poll(() => page.textContent).toContain('Club');
  open();
  await userEvent.fill(name()!, 'Cabin');
  (document.activeElement as HTMLElement).blur();
  pressRemoteKey('Escape');
  await expect.poll(() => page.textContent).toContain('Club');
  expect([name(), left]).toEqual([null, []]);
  open();
  expect(name()?.value).toBe('Cabin');
  root.unmount();
});
