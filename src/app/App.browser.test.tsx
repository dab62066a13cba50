import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { installShellDevice } from '../../tests/stage/installShellDevice';
import type { KeyValueStore } from '../native/keyValueStore';
import type { NetworkReport } from '../native/networkState';

let endReading = (_stored: Record<string, string | null>) => {};
/**
 * A promise runs its executor at once, so endReading is the real resolver before the test starts.
 */
const settingsRead = new Promise<Record<string, string | null>>((resolve) => {
  endReading = resolve;
});
/**
 * Does nothing until the app subscribes to the network state; a report sent earlier would be lost.
 */
let report = (_report: NetworkReport) => {};
const keyValueStore = { getMany: () => settingsRead, getItem: async () => null } as Partial<KeyValueStore>;
installShellDevice(androidTv({ isTV: false, isAndroidTV: false }), {
  keyValueStore: keyValueStore as KeyValueStore,
  networkState: {
    subscribe(run) {
      report = run;
      return () => {};
    },
  },
});
const { App } = await import('./App');

test('the splash stays until the settings are read and the first screen is complete', async () => {
  const splash = () => document.querySelector('[data-testid=splash]');
  const page = document.body.appendChild(document.createElement('div'));
  Object.assign(page.style, { display: 'flex', height: '100vh' });

  createRoot(page).render(<App />);
  await expect.poll(() => page.firstElementChild?.clientHeight).toBe(window.innerHeight);
  expect(splash()).not.toBeNull();
  expect(page.textContent).toBe('');

  endReading({ 'vl.v4.settings.language': 'el' });
  await expect.poll(splash).toBeNull();
  expect(document.documentElement.lang).toBe('el');
  expect(document.querySelector('meta[name=theme-color]')).not.toBeNull();
  await expect.poll(() => page.textContent).toContain('Προσθήκη');

  const offline = 'Χωρίς σύνδεση στο διαδίκτυο';
  const connection = { type: 'wifi', ipAddress: null };
  report({ ...connection, isConnected: false });
  await expect.poll(() => page.textContent).toContain(offline);
  // Null means that the connection is not known, which must not count as offline.
  report({ ...connection, isConnected: null });
  await expect.poll(() => page.textContent).not.toContain(offline);
});
