import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { ProviderProfile } from '../../core/providerProfile';
import type { HttpReply } from '../../native/httpClient';
import type { IPTVAppStateValue, IPTVProfilesValue } from '../../state/contexts/contextValues';

/** The provider's server takes its time until it is told what to answer. */
let answer = (_user: object) => {};
const request = () =>
  new Promise<HttpReply>((resolve) => {
    answer = (user) => resolve(Response.json({ user_info: user }));
  });
installShellDevice(androidTv(), { httpClient: { request, getBytes: () => Promise.reject() } });
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { pressRemoteKey } = await import('../../ui/ui');
const { IPTVAppStateContext, IPTVProfilesContext } = await import('../../state/contexts/iptvContexts');
const { WelcomeScreen } = await import('./WelcomeScreen');

const log: string[] = [];
const locked: ProviderProfile = {
  id: 'restored',
  name: 'Restored',
  type: 'xtream',
  url: 'https://tv.example',
  username: 'anna',
  credentialsRequired: true,
};

function Stage() {
  const [profiles, setProfiles] = useState<readonly ProviderProfile[]>([]);
  const save = (how: string) => async (profile: ProviderProfile) => {
    log.push(`${how} ${profile.name}`);
    setProfiles((now) => [...now.filter(({ id }) => id !== profile.id), profile]);
    return { committed: true as const, refreshFailed: false };
  };
  const state: Partial<IPTVProfilesValue> = {
    profiles,
    addProfile: async (profile) => void (await save('add')(profile)),
    editProfile: save('edit'),
    loadProfile: async ({ name }) => {
      log.push(`load ${name}`);
      return { refreshFailed: false };
    },
    removeProfile: async (id) => setProfiles((now) => now.filter((profile) => profile.id !== id)),
  };
  restore = (...more) => setProfiles([locked, ...more]);
  return (
    <ThemeProvider>
      <IPTVAppStateContext value={{ error: loadError } as IPTVAppStateValue}>
        <IPTVProfilesContext value={state as IPTVProfilesValue}>
          <WelcomeScreen />
        </IPTVProfilesContext>
      </IPTVAppStateContext>
    </ThemeProvider>
  );
}
let restore = (..._more: ProviderProfile[]) => {};
let loadError: string | null = null;

const focused = () => document.activeElement?.ariaLabel;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
async function type(field: string, text: string): Promise<void> {
  await expect.poll(focused).toBe(field);
  press('Enter');
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
  await userEvent.keyboard(text);
  press('Escape');
  await expect.poll(focused).toBe(field);
}
const alertText = () => document.querySelector('[role=alert]')?.textContent;

test('a provider is added with the remote alone, and one that was restored is completed, not added again', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  Object.assign(page.style, { display: 'flex', height: '540px' });
  const root = createRoot(page);
  flushSync(() => root.render(<Stage />));
  await expect.poll(focused).toBe('Add New Provider');
  press('Enter');
  await expect.poll(focused).toBe('Xtream Codes');
  press('ArrowDown');
  await type('Provider Name', 'Home');
  press('ArrowDown');
  await type('Server URL', 'http://tv.example');
  press('ArrowDown');
  await type('Username', 'anna');
  press('ArrowDown');
  await type('Password', 'kettle');
  press('ArrowRight');
  expect(focused()).toBe('Add Provider');

  press('Enter', 'Enter');
  await expect.poll(() => document.querySelector('[role=progressbar]')).not.toBeNull();
  answer({ auth: 0 });
  await expect.poll(alertText).toBe('Authentication failed. Check your credentials.');
  expect([log, focused()]).toEqual([[], 'Add Provider']);
  press('ArrowLeft');
  expect(focused(), 'the field that was left').toBe('Password');
  const titleTop = () =>
    [...document.querySelectorAll('h1')]
      .find(({ textContent }) => textContent?.includes('IPTV'))
      ?.getBoundingClientRect().top;
  expect(titleTop()).toBeLessThan(0);
  const way = [focused()];
  const top = () => document.querySelector('[role=tablist]')?.getBoundingClientRect().top;
  while (way.at(-1) !== 'Xtream Codes' && way.length < 9) {
    press('ArrowUp');
    way.push(focused());
  }
  expect(way.slice(-3), 'past the icons, which are nearer').toEqual([
    'Server URL',
    'Provider Name',
    'Xtream Codes',
  ]);
  expect(titleTop(), 'the title is back').toBeGreaterThan(0);
  const before = top();
  press('ArrowRight', 'Enter');
  await expect.poll(() => document.querySelector('[aria-label="XMLTV EPG URL (optional)"]')).not.toBeNull();
  expect(top(), 'the kinds stay where they are').toBe(before);
  press('ArrowLeft', 'Enter');
  await expect.poll(() => document.querySelector('[aria-label=Password]')).not.toBeNull();
  press('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight');
  expect(focused()).toBe('Add Provider');
  press('Enter');
  answer({ auth: 1 });
  await expect.poll(() => log.splice(0)).toEqual(['add Home', 'load Home']);

  press('Escape');
  await expect.poll(focused).toBe('Add New Provider');
  flushSync(() => restore());
  press('ArrowUp');
  expect(focused()).toBe('Load profile Restored');
  press('Enter');
  await expect.poll(focused).toBe('Provider Name');
  expect(alertText()).toBe("Enter this provider's credentials on this device before loading or playback.");
  press('ArrowDown', 'ArrowDown', 'ArrowDown');
  await type('Password', 'kettle');
  press('ArrowRight', 'Enter');
  // The person leaves while the server still thinks.
  press('Escape');
  await expect.poll(() => document.querySelector('[role=tablist], [role=alert]')).toBeNull();
  answer({ auth: 1 });
  await expect.poll(() => log.splice(0)).toEqual(['edit Restored', 'load Restored']);

  await expect.poll(focused).toBe('Add New Provider');
  loadError = 'The server is away';
  const deleteLast = async () => {
    press('ArrowUp', 'ArrowRight', 'Enter');
    await expect.poll(() => document.activeElement?.textContent).toBe('Cancel');
    press('ArrowRight', 'Enter');
  };
  flushSync(() => restore({ ...locked, id: 'second' }));
  await deleteLast();
  await expect.poll(focused).toBe('Add New Provider');
  await deleteLast();
  await expect.poll(() => page.textContent).toContain('No saved profiles.');
  expect(alertText(), 'a failure goes with its provider').toBeUndefined();
  root.unmount();
});

test('what is wrong with a form is said in it alone', async () => {
  loadError = null;
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  flushSync(() => root.render(<Stage />));
  await expect.poll(focused).toBe('Add New Provider');
  press('Enter');
  await expect.poll(focused).toBe('Xtream Codes');
  press('ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowDown');
  expect(focused()).toBe('Add Provider');
  press('Enter');
  await expect.poll(alertText).toBe('Name and URL are required.');
  press('Escape');
  await expect.poll(focused).toBe('Add New Provider');
  expect(alertText()).toBeUndefined();

  loadError = 'The server is away';
  flushSync(() => restore());
  expect(alertText()).toBe(loadError);
  press('Enter');
  await expect.poll(focused).toBe('Xtream Codes');
  expect(alertText()).toBeUndefined();
  loadError = null;
  root.unmount();
});

test('a MAC address comes into view with its warning, also on a television', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  Object.assign(page.style, { display: 'flex', height: '540px' });
  const root = createRoot(page);
  flushSync(() => root.render(<Stage />));
  await expect.poll(focused).toBe('Add New Provider');
  press('Enter');
  await expect.poll(focused).toBe('Xtream Codes');
  press('ArrowRight', 'ArrowRight', 'ArrowRight', 'Enter', 'ArrowDown', 'ArrowDown');
  await type('Portal URL', 'http://tv.example/c/');
  press('ArrowDown');
  expect(focused()).toBe('MAC address');
  const warning = [...page.querySelectorAll('[role=alert]')].at(-1)!;
  expect(warning.textContent).toMatch(/MAC address just for this device/);
  const { top, bottom } = page.getBoundingClientRect();
  expect(warning.getBoundingClientRect().top).toBeGreaterThan(top);
  expect(warning.getBoundingClientRect().bottom).toBeLessThan(bottom);
  root.unmount();
});

test('people read why a provider has failed wherever they are in a long list', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  Object.assign(page.style, { display: 'flex', height: '540px' });
  const root = createRoot(page);
  flushSync(() => root.render(<Stage />));
  const tell = (error: string | null) => {
    loadError = error;
    flushSync(() => restore(...['b', 'c', 'd', 'e', 'f'].map((id) => ({ ...locked, id }))));
  };
  tell(null);
  await expect.poll(focused).toBe('Add New Provider');
  const placeOf = (element: Element | null) => element!.getBoundingClientRect();
  for (let row = 6; row >= 0; row -= 1) {
    tell('The server is away');
    const { top, bottom } = placeOf(page.querySelector('[role=alert]'));
    expect(top).toBeGreaterThanOrEqual(placeOf(page).top);
    expect(placeOf(document.activeElement).top, `row ${row} is not below it`).toBeGreaterThanOrEqual(bottom);
    tell(null);
    press('ArrowUp');
  }
  root.unmount();
});
