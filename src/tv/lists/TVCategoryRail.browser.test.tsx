import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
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

/** OK on the opener opens the drawer on the chosen category. */
function Screen() {
  const [isOpen, setOpen] = useState(false);
  const [selected, setSelected] = useState('category 20');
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
          items={categories}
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

test('a drawer opens on its category, once, and gives the focus back when it closes', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const screen = (
    <ThemeProvider>
      <Screen />
    </ThemeProvider>
  );
  flushSync(() => root.render(screen));
  document.querySelector<HTMLElement>('[data-testid=opener]')?.focus();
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
  root.unmount();
});
