import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { ChannelLogo } = await import('./ChannelLogo');
const { markRowsPassing } = await import('./passingRows');

beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] }));
afterEach(() => void vi.useRealTimers());

/** The logos that are asked for. */
function show(name: string) {
  const page = document.body.appendChild(document.createElement('div'));
  const url = `http://tv/${name}.png`;
  flushSync(() => createRoot(page).render(<ChannelLogo height={28} name={name} url={url} width={42} />));
  return () => page.querySelectorAll('img').length;
}

test('a logo says whose it is, also when there is none', () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  for (const url of ['http://tv/one.png', 'one.png', undefined]) {
    flushSync(() => root.render(<ChannelLogo height={28} name="One" url={url} width={42} />));
    expect(page.querySelector('[role=img]')?.ariaLabel, url).toBe('Logo for One');
  }
});

test('logos that a held page key goes by are not asked for', () => {
  vi.advanceTimersByTime(1000);
  expect(show('Standing')()).toBe(1);
  markRowsPassing();
  const logos = show('Passing');
  vi.advanceTimersByTime(200);
  markRowsPassing();
  flushSync(() => vi.advanceTimersByTime(200));
  expect(logos()).toBe(0);
  flushSync(() => vi.advanceTimersByTime(300));
  expect(logos()).toBe(1);
});
