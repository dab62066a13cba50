import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { memoryKeyValueStore } from '../../../tests/memoryKeyValueStore';
import type { Clock } from '../../native/clock';
import { installNativeModules } from '../../native/nativeModules';

const timers: (() => void)[] = [];
const keyValueStore = memoryKeyValueStore({
  'vl.v4.settings.additional-epg-urls': '["http://guide.example/a"]',
});
installNativeModules({
  deviceFacts: androidTv(),
  keyValueStore,
  secureStore: { getItem: async () => null, setItem: async () => {}, deleteItem: async () => {} },
  clock: {
    setTimer(run) {
      timers.push(run);
      return () => {};
    },
  } as Partial<Clock> as Clock,
});
const { SettingsProvider, useSettings } = await import('./SettingsProvider');

function Guides() {
  const { globalAdditionalEpgUrls, areRead } = useSettings();
  return <>{JSON.stringify([globalAdditionalEpgUrls, areRead])}</>;
}

test('settings that cannot be read at the start are read again, and say so until then', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(keyValueStore, 'getMany').mockRejectedValueOnce(new Error('busy'));
  const page = document.createElement('div');
  const root = createRoot(page);
  flushSync(() =>
    root.render(
      <SettingsProvider>
        <Guides />
      </SettingsProvider>,
    ),
  );
  await vi.waitFor(() => expect(page.textContent).toBe('[[],false]'));
  for (const run of timers.splice(0)) run();
  await vi.waitFor(() => expect(page.textContent).toBe('[["http://guide.example/a"],true]'));
  root.unmount();
});
