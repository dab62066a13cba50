import type { ComponentType, ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { memoryKeyValueStore } from '../../tests/memoryKeyValueStore';
import { installShellDevice } from '../../tests/stage/installShellDevice';
import type { ProviderProfile } from '../core/providerProfile';

installShellDevice(androidTv(), { keyValueStore: memoryKeyValueStore() });
const { ScriptedProviderSync, SYNC_STATUS } = await import('../../tests/stage/ScriptedProviderSync');
const { SyncStage } = await import('../../tests/stage/SyncStage');
const { SettingsProvider } = await import('../core/settings/SettingsProvider');
const { SettingRow } = await import('../screens/settings/SettingRow');
const { SettingsScreenBase } = await import('../screens/settings/SettingsScreenBase');
const { WelcomeScreen } = await import('../screens/welcome/WelcomeScreen');
const contexts = await import('../state/contexts/iptvContexts');
const { ProviderSyncSettingsBase } = await import('../sync/screen/ProviderSyncSettingsBase');
const { ProviderSyncWelcomeBase } = await import('../sync/screen/ProviderSyncWelcomeBase');
const { NavigationStack, Pressable, pressRemoteKey } = await import('../ui/ui');

const PROVIDER: ProviderProfile = { id: 'a', name: 'Home', type: 'm3u', url: 'http://one.tv/list' };
const SyncScreen = () => (
  <Pressable accessibilityLabel="sync screen" hasTVPreferredFocus style={{ height: 50 }} />
);

/** What the two screens read besides, none of which matters here. */
const Rest = ({ children }: { children: ReactNode }) => (
  <SettingsProvider>
    <contexts.IPTVAppStateContext value={{ error: null } as never}>
      <contexts.IPTVCustomizationStateContext value={{ libraryCustomization: { profiles: {} } } as never}>
        <contexts.IPTVCustomizationActionsContext value={{} as never}>
          <contexts.IPTVParentalContext value={{ pin: null } as never}>
            {children}
          </contexts.IPTVParentalContext>
        </contexts.IPTVCustomizationActionsContext>
      </contexts.IPTVCustomizationStateContext>
    </contexts.IPTVAppStateContext>
  </SettingsProvider>
);

let unmount = () => {};
afterEach(() => unmount());

function show(
  sync: InstanceType<typeof ScriptedProviderSync>,
  Home: ComponentType,
  profiles: ProviderProfile[],
) {
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  unmount = () => {
    root.unmount();
    page.remove();
  };
  const routes = [
    { name: 'Home', component: Home },
    { name: 'ProviderSync', component: SyncScreen },
  ];
  flushSync(() =>
    root.render(
      <SyncStage profiles={profiles} sync={sync}>
        <Rest>
          <NavigationStack routes={routes} />
        </Rest>
      </SyncStage>,
    ),
  );
}

const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
const hasFocus = (name: string) => expect.poll(focused).toBe(name);
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};

test('from the settings people come back to the row that they left', async () => {
  const sync = new ScriptedProviderSync(SYNC_STATUS.conflict, true);
  const row = <ProviderSyncSettingsBase Row={SettingRow} runtime={sync.runtime} />;
  const tab = { isActive: true, onReturnToSidebar() {} };
  show(sync, () => <SettingsScreenBase {...tab} syncRow={row} />, [PROVIDER]);
  await hasFocus('Add New Provider');
  press(...Array(5).fill('ArrowDown'));
  await hasFocus('Open Google Drive synchronization settings');
  expect(document.activeElement?.textContent).toContain('Paused · Choose which change counts');
  press('Enter');
  await hasFocus('sync screen');
  press('Escape');
  await hasFocus('Open Google Drive synchronization settings');
});

test('a new device that is not signed in is led to where it can be', async () => {
  const sync = new ScriptedProviderSync(SYNC_STATUS.signedOut);
  show(sync, () => <WelcomeScreen syncCard={<ProviderSyncWelcomeBase runtime={sync.runtime} />} />, []);
  await hasFocus('Add New Provider');
  press('ArrowDown');
  await hasFocus('Open sync settings');
});

test('a new device restores what the others have, once that is confirmed', async () => {
  const sync = new ScriptedProviderSync(SYNC_STATUS.remoteChanged);
  show(sync, () => <WelcomeScreen syncCard={<ProviderSyncWelcomeBase runtime={sync.runtime} />} />, []);
  await hasFocus('Add New Provider');
  press('ArrowDown');
  await hasFocus('Restore backup');
  press('Enter');
  await hasFocus('Cancel');
  expect(sync.log).toEqual([]);
  press('ArrowRight', 'Enter');
  await expect.poll(() => sync.log).toEqual(['useRemote']);
  sync.answer({ result: { status: 'blocked', reason: 'payloadTooLarge' }, status: SYNC_STATUS.needsPairing });
  await expect.poll(() => document.body.textContent).toContain('The encrypted provider backup is too large');
  await hasFocus('Restore backup');
  press('Enter', 'ArrowRight', 'Enter');
  await hasFocus('sync screen');
  expect(sync.log, 'with nothing to restore the button rests').toEqual(['useRemote']);
});
