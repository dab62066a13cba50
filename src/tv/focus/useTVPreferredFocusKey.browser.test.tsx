/*
 * Renders the hook in a real React root under fake timers and reads the wished key from the page's
 * text.
 */
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
/**
 * A static import would run before the native modules are installed, so the hook is loaded
 * afterwards.
 */
const { useTVPreferredFocusKey } = await import('./useTVPreferredFocusKey');

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const Wish = ({ wish }: { wish: string | null }) => useTVPreferredFocusKey(wish);

test('each new wish for focus lasts a moment', () => {
  const page = document.createElement('div');
  const root = createRoot(page);
  const ask = (wish: string | null, ms: number) => {
    act(() => root.render(<Wish wish={wish} />));
    act(() => vi.advanceTimersByTime(ms));
    return page.textContent;
  };
  // The wish for b still stands at 219 ms and ends at 220; drawing b again does not renew it.
  // After null, b counts as new.
  expect([ask('a', 100), ask('b', 219), ask('b', 1), ask('b', 999)]).toEqual(['a', 'b', '', '']);
  expect([ask(null, 0), ask('b', 219), ask('b', 1)]).toEqual(['', 'b', '']);
  act(() => root.unmount());
});
