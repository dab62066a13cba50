import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { Pressable, pressRemoteKey, View } = await import('../../ui/ui');
const { TVCategoryDrawer } = await import('./TVCategoryDrawer');
const { TVCategoryRail } = await import('./TVCategoryRail');

const categories = Array.from({ length: 40 }, (_, index) => ({
  title: `category ${index}`,
  count: 1000 + index,
  isAdult: false,
}));

let show = (_items: typeof categories) => {};

/** OK on the opener opens the drawer on the chosen category. */
function Screen() {
  const [isOpen, setOpen] = useState(false);
  const [selected, setSelected] = useState('category 20');
  const [items, setItems] = useState(categories);
  show = setItems;
  return (
    <View style={{ height: 600 }}>
      <Pressable testID="opener" style={{ height: 40 }} onPress={() => setOpen(true)} />
      <TVCategoryDrawer
        title="Categories"
        visible={isOpen}
        width={300}
        onClose={() => setOpen(false)}
        onClosedFocusReturn={() => document.querySelector<HTMLElement>('[data-testid=opener]')?.focus()}
      >
        <TVCategoryRail
          compact
          showHeader={false}
          title="Categories"
          items={items}
          selectedKey={selected}
          initialFocusKey={selected}
          navigationActive={isOpen}
          isItemFocusDisabled={(_, index) => index === 22}
          onPressItem={({ title }) => {
            setSelected(title);
            setOpen(false);
          }}
        />
      </TVCategoryDrawer>
    </View>
  );
}

const focused = () => {
  const { dataset, ariaLabel } = document.activeElement as HTMLElement;
  return dataset.testid ?? ariaLabel;
};
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
  return focused();
};

let root: Root;
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  const screen = (
    <ThemeProvider>
      <Screen />
    </ThemeProvider>
  );
  flushSync(() => root.render(screen));
  document.querySelector<HTMLElement>('[data-testid=opener]')?.focus();
});
afterEach(() => root.unmount());

test('a drawer opens on its category, once, and gives the focus back when it closes', async () => {
  press('Enter');
  await expect.poll(focused).toBe('category 20');
  const { top = 0, bottom = 0 } = document.activeElement?.getBoundingClientRect() ?? {};
  expect([top > 0, bottom < 600], 'the row is in view').toEqual([true, true]);
  expect(press('ArrowRight', 'ArrowDown', 'ArrowDown')).toBe('category 23');
  press('Enter');
  await expect.poll(focused).toBe('opener');
  press('Enter');
  await expect.poll(focused).toBe('category 23');
  press('Escape');
  await expect.poll(focused).toBe('opener');
});

test('a drawer whose category goes while it opens begins with the next one', async () => {
  flushSync(() => press('Enter'));
  flushSync(() => show(categories.toSpliced(20, 1)));
  await expect.poll(focused).toBe('category 21');
});

test('the category that has the focus stays in view where one above it moves to the top', async () => {
  press('Enter');
  await expect.poll(focused).toBe('category 20');
  const top = () => document.activeElement?.getBoundingClientRect().top;
  const before = top();
  flushSync(() => show([...categories.slice(18, 19), ...categories.toSpliced(18, 1)]));
  expect([focused(), top()]).toEqual(['category 20', before]);
});
