import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import type { KeyValueStore } from '../native/keyValueStore';
import { installNativeModules } from '../native/nativeModules';

test('the splash stays until the settings are read and the first screen is complete', async () => {
  let endReading = (_stored: Record<string, string | null>) => {};
  const settingsRead = new Promise<Record<string, string | null>>((resolve) => {
    endReading = resolve;
  });
  installNativeModules({
    deviceFacts: androidTv({ isTV: false, isAndroidTV: false }),
    keyValueStore: { getMany: () => settingsRead } as Partial<KeyValueStore> as KeyValueStore,
    secureStore: { getItem: async () => null, setItem: async () => {}, deleteItem: async () => {} },
  });
  const { App } = await import('./App');
  const splash = () => document.querySelector('[data-testid=splash]');
  const page = document.body.appendChild(document.createElement('div'));
  Object.assign(page.style, { display: 'flex', height: '100vh' });

  createRoot(page).render(<App />);
  await expect.poll(() => page.firstElementChild?.clientHeight).toBe(window.innerHeight);
  expect(splash()).not.toBeNull();
  expect(page.textContent).toBe('');

  endReading({ 'vl.v4.settings.language': 'el' });
  await expect.poll(splash).toBeNull();
  expect(page.textContent).toBe('Velmora 1.0.0');
  expect(document.documentElement.lang).toBe('el');
  expect(document.querySelector('meta[name=theme-color]')).not.toBeNull();
});
