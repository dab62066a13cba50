/*
 * Drives the category drawer in a real browser with remote keys and follows where the focus goes.
 * A small screen holds an opener and the rail; choosing a category or pressing back closes the
 * rail, and the focus then has to return to the opener. Both the scrolling to a category far down
 * the list and the skipping of a disabled row are covered on the way.
 */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';
import type { TVCategoryRailRowProps } from './TVCategoryRail';

// Has to run before the imports below, which is why they are awaited here and not written at the
// top: static imports would be evaluated before this call.
installNativeModules({ deviceFacts: androidTv() });
const { Pressable, pressRemoteKey, useHardwareBack, View } = await import('../../native/ui');
const { useClosedFocusReturn } = await import('../focusReturn/useClosedFocusReturn');
const { TVCategoryRail } = await import('./TVCategoryRail');

const categories = Array.from({ length: 40 }, (_, index) => ({
  title: `category ${index}`,
  count: index,
  isAdult: false,
}));

/**
 * The rail moves the focus through the ref and the focus events, so a row has to hand both to its
 * Pressable.
 */
const Row = ({ title, metrics, isTVFocusDisabled, ref, ...events }: TVCategoryRailRowProps<object>) => (
  <Pressable
    ref={ref}
    testID={title}
    focusable={!isTVFocusDisabled}
    onPress={events.onPress}
    onFocus={events.onFocus}
    style={{ height: metrics.rowHeight }}
  />
);

/** OK on the opener opens the drawer on the chosen category; back closes it. */
function Screen() {
  const [isOpen, setOpen] = useState(false);
  const [selected, setSelected] = useState('category 20');
  const close = () => {
    setOpen(false);
    return true;
  };
  // Back is listened for only while the drawer is open.
  useHardwareBack(close, isOpen);
  useClosedFocusReturn(isOpen, () => document.querySelector<HTMLElement>('[data-testid=opener]')?.focus());
  return (
    <View style={{ height: 600 }}>
      <Pressable testID="opener" style={{ height: 40 }} onPress={() => setOpen(true)} />
      {isOpen && (
        <TVCategoryRail
          Row={Row}
          compact
          title="Categories"
          items={categories}
          selectedKey={selected}
          initialFocusKey={selected}
          navigationActive={isOpen}
          isItemFocusDisabled={(_, index) => index === 22}
          onPressItem={({ title }) => {
            // The choice is stored before closing, and as initialFocusKey it decides where the
            // next opening lands.
            setSelected(title);
            setOpen(false);
          }}
        />
      )}
    </View>
  );
}

const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
  return focused();
};

test('a drawer opens on its category, once, and gives the focus back when it closes', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<Screen />));
  document.querySelector<HTMLElement>('[data-testid=opener]')?.focus();
  press('Enter');
  // Polled, because the focus may arrive some time after the key press.
  await expect.poll(focused).toBe('category 20');
  const { top = 0, bottom = 0 } = document.activeElement?.getBoundingClientRect() ?? {};
  // Category 20 starts far below the first rows, so lying within the 600 pixels shows that the
  // list was scrolled to it.
  expect([top > 0, bottom < 600]).toEqual([true, true]);
  // The first press goes to 21 and the second passes over the disabled 22 to 23. It also shows
  // that the initial focus does not pull the person back to 20.
  expect(press('ArrowDown', 'ArrowDown')).toBe('category 23');
  press('Enter');
  await expect.poll(focused).toBe('opener');
  press('Enter');
  // The drawer now opens on the category chosen last, no longer on 20.
  await expect.poll(focused).toBe('category 23');
  press('Escape');
  await expect.poll(focused).toBe('opener');
  root.unmount();
});
