import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { memoryKeyValueStore } from '../../../tests/memoryKeyValueStore';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { ProviderProfile } from '../../core/providerProfile';
import type { LibraryScope } from '../../library/libraryTypes';
import type { VLApkInstaller } from '../../native/apkInstaller';
import type { HttpReply } from '../../native/httpClient';
import type { TvContentSurfaceHandle } from '../../tv/focus/TvContentSurfaceHandle';

vi.mock('../../../release.mjs', () => ({ RELEASE: { website: 'https://tv.example', updates: null } }));
const device = androidTv();
const apkInstaller: VLApkInstaller = {};
/** Support takes its time until it is told to answer. */
const answers: (() => void)[] = [];
const request = () =>
  new Promise<HttpReply>((resolve) => answers.push(() => resolve(Response.json({ reportId: 'R1' }))));
const httpClient = { request, getBytes: () => Promise.reject() };
installShellDevice(device, { apkInstaller, httpClient, keyValueStore: memoryKeyValueStore() });
const { NavigationStack, Pressable, pressRemoteKey, View } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { createEmptyLibrarySectionCustomization } = await import(
  '../../library/customization/emptyCustomization'
);
const contexts = await import('../../state/contexts/iptvContexts');
const { playerPresentation } = await import('../../state/playback/playerPresentation');
const { SettingsScreenBase } = await import('./SettingsScreenBase');

/** From the lower end of a television's window. */
const MINI_PLAYER_REACH = 160;
const PROFILES: ProviderProfile[] = [
  { id: 'a', name: 'Home', type: 'm3u', url: 'http://one.tv/list' },
  { id: 'b', name: 'Cabin', type: 'm3u', url: 'http://two.tv/list' },
];
let scope: LibraryScope;
let tab: TvContentSurfaceHandle | null;
let saved: ProviderProfile | undefined;
let refreshes = 0;
/** Of a provider that was edited or is refreshed. */
let reload: Promise<void> | undefined;
let changeElsewhere: (profile: ProviderProfile) => void;

/** Two providers, of which one is loaded, and two hidden titles. */
function Stage() {
  const [profiles, setProfiles] = useState(PROFILES);
  const [currentProfile, setCurrentProfile] = useState(PROFILES[0]);
  const [hiddenItemIds, setHidden] = useState(['1', '2']);
  const replace = (changed: ProviderProfile) =>
    setProfiles((list) => list.map((profile) => (profile.id === changed.id ? changed : profile)));
  useEffect(() => {
    changeElsewhere = replace;
  });
  const state = {
    profiles,
    currentProfile,
    get libraryScope() {
      return scope;
    },
    setLibraryScope: (next: LibraryScope) => {
      scope = next;
    },
    loadProfile: async (profile: ProviderProfile, isRefresh = false) => {
      if (!isRefresh) return setCurrentProfile(profile);
      refreshes += 1;
      await reload;
    },
    clearProviderCacheData: () => Promise.reject(new Error('locked')),
    clearProviderData: () => Promise.reject(new Error('locked')),
    editProfile: async (profile: ProviderProfile) => {
      saved = profile;
      replace(profile);
      await reload;
      return { committed: true, refreshFailed: false };
    },
    removeProfile: async (id: string) => setProfiles((list) => list.filter((profile) => profile.id !== id)),
  };
  const section = createEmptyLibrarySectionCustomization();
  const customization = { a: { live: { ...section, hiddenItemIds }, vod: section, series: section } };
  return (
    <contexts.IPTVProfilesContext value={state as never}>
      <contexts.IPTVParentalContext value={{ pin: null } as never}>
        <contexts.IPTVCustomizationStateContext
          value={{ libraryCustomization: { profiles: customization } } as never}
        >
          <contexts.IPTVCustomizationActionsContext
            value={{ clearHiddenLibraryTargets: async () => setHidden([]) } as never}
          >
            <View style={{ flex: 1, flexDirection: 'row' }}>
              <Pressable aria-label="menu" hasTVPreferredFocus style={{ width: 9, height: 9 }} />
              <SettingsScreenBase
                ref={(handle) => {
                  tab = handle;
                }}
                isActive
                onReturnToSidebar={() => {}}
              />
            </View>
          </contexts.IPTVCustomizationActionsContext>
        </contexts.IPTVCustomizationStateContext>
      </contexts.IPTVParentalContext>
    </contexts.IPTVProfilesContext>
  );
}

const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const moveTo = (name: string, key: string) => {
  for (let steps = 0; focused() !== name; steps += 1) {
    if (steps > 30) throw new Error(`${key} does not lead to ${name}`);
    press(key);
  }
};
const downTo = (name: string) => moveTo(name, 'ArrowDown');
const has = (name: string) => expect.poll(focused).toBe(name);
const shows = (text: string) => document.body.textContent?.includes(text);

let root: Root;
beforeEach(async () => {
  scope = { type: 'profile', profileId: 'a' };
  apkInstaller.isPlayDistribution = true;
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px';
  root = createRoot(page);
  const routes = [{ name: 'Home', component: Stage }];
  flushSync(() =>
    root.render(
      <ShellStage profiles={PROFILES}>
        <NavigationStack routes={routes} />
      </ShellStage>,
    ),
  );
  await has('menu');
  expect(tab?.focusPrimaryContent?.()).toBe(true);
  await has('Playlists / Providers');
});
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

test('categories open with OK or right, and left leads back to the open one', async () => {
  press('ArrowDown', 'ArrowDown');
  expect([focused(), shows('PROVIDERS')]).toEqual(['Playback', true]);
  press('ArrowRight');
  await has('Info Bar Auto-Hide');
  press('ArrowDown', 'ArrowDown', 'ArrowLeft');
  expect(focused()).toBe('Playback');
  press('ArrowUp', 'Enter');
  await has('Update Interval');
});

test('an update that is asked for again and again begins once: the provider would lock the account', async () => {
  let end = () => {};
  reload = new Promise((resolve) => {
    end = resolve;
  });
  press('ArrowDown', 'Enter');
  await has('Update Interval');
  press('ArrowDown', ...Array(5).fill('Enter'));
  expect([focused(), refreshes]).toEqual(['Update Playlist', 1]);
  end();
  await reload;
  await expect
    .poll(() => {
      press('Enter');
      return refreshes;
    })
    .toBeGreaterThan(1);
});

test('a list of choices keeps the focus until one is chosen or back is pressed', async () => {
  press('ArrowDown', 'ArrowDown', 'Enter');
  await has('Info Bar Auto-Hide');
  press('Enter');
  await has('6 Seconds');
  press('ArrowLeft', 'ArrowRight', ...Array(6).fill('ArrowDown'));
  expect([focused(), tab?.isModalOpen?.()]).toEqual(['10 Seconds', true]);
  press(...Array(10).fill('ArrowUp'));
  expect(focused()).toBe('Back to Playback');
  press('ArrowDown');
  expect(focused()).toBe('6 Seconds');
  flushSync(() => expect(tab?.closeTransientUi?.()).toBe(true));
  await has('Info Bar Auto-Hide');
  expect([tab?.closeTransientUi?.(), shows('after 6 seconds')]).toEqual([false, true]);
  press('Enter');
  await has('6 Seconds');
  press('ArrowDown', 'Enter');
  await has('Info Bar Auto-Hide');
  expect(shows('after 7 seconds')).toBe(true);
});

test('the update interval is never another one than was chosen, not even for a moment', async () => {
  press('ArrowDown', 'Enter');
  await has('Update Interval');
  press('Enter');
  await has('24 Hours');
  press('ArrowUp');
  flushSync(() => press('Enter'));
  expect([shows('12 Hours'), shows('24 Hours')]).toEqual([true, false]);
});

test('no row stays under the small player', async () => {
  playerPresentation.dispatch({ type: 'open', params: {} });
  flushSync(() => playerPresentation.dispatch({ type: 'minimize' }));
  press('ArrowRight');
  downTo('Add');
  expect(document.activeElement?.getBoundingClientRect().bottom).toBeLessThan(540 - MINI_PLAYER_REACH);
  flushSync(() => playerPresentation.dispatch({ type: 'stop' }));
});

test('the row of the language is found again in another language', async () => {
  press('ArrowDown', 'Enter');
  await has('Update Interval');
  press('ArrowDown', 'ArrowDown', 'Enter');
  await has('System language');
  press('ArrowDown', 'Enter');
  await has('Sprache');
  press('Enter');
  await has('Deutsch');
  press('ArrowUp', 'Enter');
  await has('Language');
});

test('what takes its own button away leaves the focus beside it', async () => {
  press('ArrowRight', 'ArrowDown', 'ArrowDown');
  await has('Edit provider: Cabin');
  press('ArrowRight');
  await has('Load profile Cabin');
  press('Enter');
  await has('Edit provider: Cabin');
  expect(scope).toEqual({ type: 'profile', profileId: 'b' });
  scope = { type: 'all' };
  press('ArrowUp', 'ArrowRight');
  await has('Load profile Home');
  press('Enter');
  await has('Edit provider: Home');
  expect(scope).toEqual({ type: 'all' });
  press('ArrowDown');
  await has('Edit provider: Cabin');
  press('ArrowRight');
  press('ArrowRight', 'Enter');
  await has('Cancel');
  press('ArrowRight', 'Enter');
  await has('Add New Provider');
  expect(shows('Cabin')).toBe(false);

  press('ArrowLeft', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await has('Parental Control PIN');
  press('ArrowDown', 'Enter');
  await has('Home · Live-TV');
  press('Enter');
  await has('Parental Control PIN');
  expect(shows('No completely hidden entries.')).toBe(true);
});

test('an edit keeps what another device has changed since the one before', async () => {
  const rename = async () => {
    press('ArrowDown', 'ArrowLeft');
    await expect.poll(focused).toMatch(/^Provider name for/);
    press('Enter');
    await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
    await userEvent.keyboard('!');
    press('Escape');
    await expect.poll(focused).toMatch(/^Provider name for/);
    downTo('Reset');
    press('ArrowRight', 'Enter');
    await has('OK');
    press('Enter');
    await has('Save');
  };
  press('ArrowRight', 'ArrowDown');
  await has('Edit provider: Home');
  press('Enter');
  await rename();
  const { name } = saved ?? {};
  expect(name).not.toBe('Home');
  flushSync(() => changeElsewhere({ ...PROFILES[0]!, name: 'Home', url: 'http://moved.tv/list' }));
  moveTo('Edit provider: Home', 'ArrowUp');
  await rename();
  expect(saved).toMatchObject({ name, url: 'http://moved.tv/list' });
});

test('while an edited provider still loads, people can type on and save again, and nothing of it is lost', async () => {
  let endReload = () => {};
  reload = new Promise((resolve) => {
    endReload = resolve;
  });
  const typeIntoName = async (text: string) => {
    while (!focused()?.startsWith('Edit provider')) press('ArrowUp');
    press('ArrowDown', 'ArrowLeft');
    await expect.poll(focused).toMatch(/^Provider name for/);
    press('Enter');
    await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
    await userEvent.keyboard(text);
    press('Escape');
    await expect.poll(focused).toMatch(/^Provider name for/);
  };
  const save = async () => {
    downTo('Reset');
    press('ArrowRight', 'Enter', 'Enter');
  };
  press('ArrowRight', 'ArrowDown');
  await has('Edit provider: Home');
  press('Enter');
  await typeIntoName('1');
  await save();
  await expect.poll(() => saved?.name).toContain('1');
  await typeIntoName('2');
  await save();
  await expect.poll(() => saved?.name).toContain('2');
  await typeIntoName('3');
  endReload();
  reload = undefined;
  await has('OK');
  press('Enter');
  await expect.poll(focused).toMatch(/^Provider name for/);
  expect(document.activeElement?.textContent).toContain('3');
});

test('an account is asked once whether it takes a new password, and nobody has to wait there', async () => {
  saved = undefined;
  flushSync(() => changeElsewhere({ ...PROFILES[0]!, type: 'xtream', username: 'anna', password: 'blue' }));
  press('ArrowRight', 'ArrowDown');
  await has('Edit provider: Home');
  press('Enter');
  downTo('Password for Home');
  press('Enter');
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
  await userEvent.keyboard('!');
  press('Escape');
  await has('Password for Home');
  downTo('Reset');
  press('ArrowRight', 'Enter');
  await has('Checking…');
  press('Enter');
  moveTo('Edit provider: Home', 'ArrowUp');
  expect(answers).toHaveLength(1);
  answers.pop()?.();
  await has('OK');
  expect(shows('Invalid provider settings')).toBe(true);
  press('Enter');
  await has('Edit provider: Home');
  expect(shows('Authentication failed.'), 'the form goes on saying it').toBe(true);
  expect(saved).toBeUndefined();
});

test('a guide for all providers is added once, and its removal leaves the focus in its card', async () => {
  const add = async (address: string) => {
    await has('Global additional EPG source');
    press('Enter');
    await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
    await userEvent.keyboard(address);
    press('Escape');
    await has('Global additional EPG source');
    press('ArrowDown');
    await has('Add');
    press('Enter');
  };
  press('ArrowRight', 'ArrowDown', 'ArrowDown', 'ArrowDown');
  await add('http://guide.tv/all');
  await expect.poll(() => shows('Sources: 1')).toBe(true);
  press('ArrowUp');
  await add('HTTP://guide.tv/ALL');
  await has('OK');
  expect(shows('This EPG URL is already configured.')).toBe(true);
  press('Enter');
  await has('Add');
  press('ArrowUp', 'ArrowUp');
  await has('Remove');
  press('Enter');
  await has('Global additional EPG source');
  expect(shows('No additional EPG sources.')).toBe(true);
});

test('a television shows where a page is, and sends diagnostics once the version was pressed often', async () => {
  press('ArrowDown', 'Enter');
  await has('Update Interval');
  downTo('Support');
  press('Enter');
  await has('OK');
  expect(shows('https://tv.example/redizevodeziz/app/support')).toBe(true);
  press('Enter');
  await has('Support');
  downTo('App version and build');
  press(...Array(6).fill('Enter'));
  const enterAdvanced = async () => {
    press('ArrowLeft', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
    await has('Video Player Engine');
  };
  await enterAdvanced();
  expect(shows('playback diagnostics')).toBe(false);
  press('ArrowLeft', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'Enter');
  await has('Update Interval');
  downTo('App version and build');
  press('Enter');
  await enterAdvanced();
  expect([shows('Send playback diagnostics'), shows('Export playback diagnostics')]).toEqual([true, false]);
});

test('impatient presses send one report, and the next one can follow it', async () => {
  answers.length = 0;
  press('ArrowDown', 'Enter');
  await has('Update Interval');
  downTo('App version and build');
  press(...Array(7).fill('Enter'));
  press('ArrowLeft', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await has('Video Player Engine');
  downTo('Send playback diagnostics');
  for (const sent of [1, 2]) {
    press('Enter', 'Enter');
    await expect.poll(() => answers.length).toBe(sent);
    press('Enter');
    answers.at(-1)?.();
    await has('OK');
    press('Enter');
    await has('Send playback diagnostics');
  }
  expect(answers).toHaveLength(2);
});

test('there are no settings for what this device or its app lacks', async () => {
  press('ArrowDown', 'Enter');
  await has('Update Interval');
  expect(shows('app update')).toBe(false);
  apkInstaller.isPlayDistribution = false;
  press('ArrowLeft', 'ArrowDown', 'Enter');
  await has('Info Bar Auto-Hide');
  press('ArrowLeft', 'ArrowUp', 'Enter');
  await has('Update Interval');
  downTo('Check app updates automatically');
  press('ArrowDown', 'Enter');
  await has('OK');
  expect(shows('Runtime updates are not enabled in this build.')).toBe(true);
  press('Enter');
  await has('Check app update');

  const noPlayerKit = vi.spyOn(device, 'viewConstants').mockReturnValue({ mpvAvailable: false });
  press('ArrowLeft', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await expect.poll(() => shows('Clear EPG & App Cache')).toBe(true);
  expect([focused(), shows('Video Player Engine')]).toEqual(['Advanced', false]);
  press('ArrowRight');
  expect(focused()).toBe('Clear EPG & App Cache');
  noPlayerKit.mockRestore();
});

test('what could not be cleared is told', async () => {
  press('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await has('Video Player Engine');
  for (const [row, failure] of [
    ['Clear EPG & App Cache', 'Failed to clear cache.'],
    ['Logout / Clear Data', 'Failed to clear profile data.'],
  ] as const) {
    downTo(row);
    press('Enter');
    await has('Cancel');
    press('ArrowRight', 'Enter');
    await has('OK');
    expect(shows(failure)).toBe(true);
    press('Enter');
    await has(row);
  }
});
