/*
 * Lays out three boxes in an autofocusing guide and checks which one holds DOM focus after each
 * remote key press.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../nativeModules';

installNativeModules({ deviceFacts: androidTv() });
/**
 * Imported dynamically because a static import would be evaluated before the modules above are
 * installed.
 */
const { pressRemoteKey, Pressable, TVFocusGuideView, View } = await import('../ui');

const box = (name: string, left: number, top: number) => (
  <Pressable key={name} testID={name} style={{ position: 'absolute', left, top, width: 100, height: 50 }} />
);
const focused = () => (document.activeElement as HTMLElement).dataset.testid;

test('moves', async () => {
  const host = document.body.appendChild(document.createElement('div'));
  const root = createRoot(host);
  flushSync(() =>
    root.render(
      <View style={{ width: 1000, height: 600 }}>
        <TVFocusGuideView autoFocus style={{ width: 1000, height: 600 }}>
          {box('a', 0, 0)}
          {box('b', 120, 0)}
          {box('c', 0, 100)}
        </TVFocusGuideView>
      </View>,
    ),
  );
  // Polled, since the initial focus may come after the synchronous render.
  await expect.poll(focused).toBe('a');
  pressRemoteKey('ArrowRight');
  expect(focused()).toBe('b');
  // No column is shared here: b spans 120 to 220 and c 0 to 100, yet c is the only box lower down.
  pressRemoteKey('ArrowDown');
  expect(focused()).toBe('c');
  root.unmount();
});
