/*
 * Plays the whole way from the startup prompt to the weather on the home screen, with remote keys
 * in a real browser. The shell device is replaced by one whose requests are answered here and
 * noted in asked, and whose app state the test sets. The steps build on each other: consent, a
 * search that is interrupted, a second search, the choice of a place, and a return from the
 * background.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../tests/androidTv';
import { memoryKeyValueStore } from '../../tests/memoryKeyValueStore';
import { forecast, places } from '../../tests/provider/outsideServices';
import { installShellDevice } from '../../tests/stage/installShellDevice';
import type { AppStateName } from '../native/appLifecycle';
import type { HttpReply, HttpRequestOptions } from '../native/httpClient';

const asked: string[] = [];
/**
 * Read when a request starts, so changing it does not release one that already hangs.
 */
let isSilent = false;
async function request(address: string, { signal }: HttpRequestOptions = {}): Promise<HttpReply> {
  const { pathname, searchParams } = new URL(address);
  // A search is noted by its text, a forecast by its path, as it has no q.
  asked.push(searchParams.get('q') ?? pathname);
  if (isSilent) await new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)));
  const body = pathname === '/api/' ? places(searchParams.get('q') ?? '') : forecast(Date.now());
  return { status: 200, headers: new Headers(), json: async () => body } as Partial<HttpReply> as HttpReply;
}

let appState: AppStateName = 'active';
const lifecycleListeners = new Set<(state: AppStateName) => void>();
function setAppState(state: AppStateName): void {
  appState = state;
  for (const listener of lifecycleListeners) listener(state);
}

const keyValueStore = memoryKeyValueStore();
// Must run before the imports below: these are dynamic so that the modules find this device when
// they load.
installShellDevice(androidTv(), {
  httpClient: { request, getBytes: () => Promise.reject() },
  keyValueStore,
  appLifecycle: {
    current: () => appState,
    subscribe(listener) {
      lifecycleListeners.add(listener);
      return () => lifecycleListeners.delete(listener);
    },
  },
});
const { SettingsProvider } = await import('../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../core/theme/ThemeProvider');
const { NavigationStack, Pressable, pressRemoteKey } = await import('../ui/ui');
const { beginStartupPrompt } = await import('../state/startup/startupPrompts');
const { WeatherBadge } = await import('./WeatherBadge');
const { WeatherStartupGate } = await import('./WeatherStartupGate');

function Home() {
  return (
    <>
      <Pressable accessibilityLabel="home" hasTVPreferredFocus style={{ height: 50 }} />
      <WeatherBadge testIDPrefix="home-weather" />
      <WeatherStartupGate ready />
    </>
  );
}
const routes = [{ name: 'Home', component: Home }];

const focused = () => document.activeElement?.ariaLabel;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const element = (testID: string) => document.querySelector(`[data-testid=${testID}]`);
const dialogText = () => document.querySelector('[role=dialog]')?.textContent ?? '';
/**
 * Enter opens the field for editing and Escape leaves it, with the focus back on the field's
 * button. Text is added to what the field already holds.
 */
async function type(text: string): Promise<void> {
  press('Enter');
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
  await userEvent.keyboard(text);
  press('Escape');
  await expect.poll(focused).toBe('City or postcode');
}

test('the weather is offered when nothing else asks, nothing is sent before consent, and a chosen place shows', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  Object.assign(page.style, { display: 'flex', height: '100vh' });
  const root = createRoot(page);
  // Two prompts are open. Ending the first one twice must count once, or the offer would appear
  // while the second still runs.
  const [endFirst, endSecond] = [beginStartupPrompt(), beginStartupPrompt()];
  flushSync(() =>
    root.render(
      <ThemeProvider>
        <SettingsProvider>
          <NavigationStack routes={routes} />
        </SettingsProvider>
      </ThemeProvider>,
    ),
  );
  await expect.poll(focused).toBe('home');
  endFirst();
  endFirst();
  expect(dialogText()).toBe('');
  endSecond();
  await expect.poll(focused).toBe('Agree and choose location');

  // Up and left must not lead out of the dialog to the button behind it, so that Enter still
  // agrees.
  press('ArrowUp', 'ArrowLeft', 'Enter');
  await expect.poll(focused).toBe('City or postcode');
  // Agreeing alone sends nothing.
  expect(asked).toEqual([]);
  isSilent = true;
  await type('hon');
  press('ArrowDown', 'Enter');
  // Taking the entries out as they are read leaves only new requests for the next check.
  await expect.poll(() => asked.splice(0)).toEqual(['hon']);
  expect(dialogText()).toContain('Searching…');
  press('ArrowUp');
  // Typing ends the hanging search and makes the text "honf".
  await type('f');
  expect(dialogText()).not.toContain('Searching…');
  isSilent = false;
  // The service is asked once a second at most.
  press('ArrowDown');
  // Each turn presses Enter again. A press within the same second sends nothing, so the list stays
  // empty and the poll goes on.
  await expect
    .poll(() => {
      press('Enter');
      return asked.splice(0);
    })
    .toEqual(['honf']);
  await expect.poll(dialogText).toContain('Honfleur, Normandy, France');
  press('ArrowDown', 'Enter');
  await expect.poll(focused).toBe('home');

  await expect.poll(() => element('home-weather-location')?.textContent).toBe('Honfleur, Normandy, France');
  expect(element('home-weather-temperature')?.textContent).toMatch(/^\d+°C$/);
  // Choosing a place leads to one forecast request and no further search.
  expect(asked.splice(0)).toEqual(['/weatherapi/locationforecast/2.0/compact']);
  expect(await keyValueStore.getItem('vl.v4.install.weather-prompt-handled')).toBe('true');

  // What is fresh is not asked for again.
  setAppState('background');
  setAppState('active');
  await expect.poll(() => element('home-weather-badge')?.ariaLabel).toContain('MET Norway.');
  expect(asked).toEqual([]);
  root.unmount();
  // Whoever listened to the app's state has to let go of it on unmounting.
  expect(lifecycleListeners.size).toBe(0);
});
