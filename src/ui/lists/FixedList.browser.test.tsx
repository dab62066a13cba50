import { createRef, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';
import type { FixedListElement, FixedListProps } from './FixedList';

installNativeModules({ deviceFacts: androidTv() });
const { FixedList, Pressable, pressRemoteKey, RefreshControl, Text, View } = await import('../ui');

const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const cell = (index: number) => document.querySelector<HTMLElement>(`[data-testid="item ${index}"]`);
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const drawn = () => document.querySelectorAll('[data-testid^="item "]').length;

function show(props: Partial<FixedListProps<number>>, beside?: ReactNode) {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const ref = createRef<FixedListElement>();
  const render = (more: Partial<FixedListProps<number>> = {}) =>
    flushSync(() =>
      root.render(
        <View style={{ height: 500, width: 600, flexDirection: 'row' }}>
          <FixedList
            ref={ref}
            testID="list"
            style={{ width: 400, flexGrow: 0 }}
            itemCount={60_000}
            getItem={(index) => index}
            itemLength={50}
            renderItem={renderItem}
            {...props}
            {...more}
          />
          {beside}
        </View>,
      ),
    );
  render();
  return { list: ref.current as FixedListElement, render, end: () => root.unmount() };
}

const renderItem = ({ item }: { item: number }) => (
  <Pressable testID={`item ${item}`} style={{ height: 40 }}>
    <Text>{item}</Text>
  </Pressable>
);
const twoFrames = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
const viewTop = () => document.querySelector('[data-testid=list]')?.getBoundingClientRect().top ?? 0;
const topOf = (index: number) => (cell(index)?.getBoundingClientRect().top ?? Number.NaN) - viewTop();

test('down leads through rows that are drawn in the same turn, and only what is near is drawn', () => {
  const { end } = show({});
  cell(0)?.focus();
  press(...Array(60).fill('ArrowDown'));
  expect(focused()).toBe('item 60');
  expect(topOf(60)).toBe(460);
  expect(drawn()).toBeLessThan(70);
  press(...Array(40).fill('ArrowUp'));
  expect([focused(), topOf(20)]).toEqual(['item 20', 0]);
  end();
});

test('a list starts at an item and jumps to any other, whose row is there at once', async () => {
  const header = <View style={{ height: 30 }} />;
  const { list, render, end } = show({ initialScrollIndex: 30_000, header, itemCount: 0 });
  render({ itemCount: 60_000 });
  expect(topOf(30_000)).toBe(0);
  list.scrollToIndex({ index: 59_990, animated: false, viewPosition: 0.5 });
  await expect.poll(() => topOf(59_990)).toBe(225);
  list.scrollToOffset({ offset: 0, animated: false });
  await expect.poll(() => topOf(0)).toBe(30);
  expect(() => list.scrollToIndex({ index: 60_000 })).toThrow(RangeError);
  end();
});

test('where a list is sent to an item, the ring of that item has room at the edges', async () => {
  const { list, end } = show({ style: { width: 400, flexGrow: 0, scrollPadding: 12 } });
  list.scrollToIndex({ index: 100, animated: false });
  await expect.poll(() => topOf(100)).toBe(12);
  list.scrollToIndex({ index: 100, animated: false, viewPosition: 1 });
  await expect.poll(() => topOf(100)).toBe(500 - 50 - 12);
  end();
});

test('a list that is hidden for a while shows all its rows at once when it is back', async () => {
  const { list, end } = show({ updateCellsBatchingPeriod: 0 });
  list.scrollToIndex({ index: 30_000, animated: false });
  await expect.poll(drawn).toBe(50);
  const box = document.querySelector('[data-testid=list]')?.parentElement as HTMLElement;
  box.style.display = 'none';
  await twoFrames();
  box.style.display = 'flex';
  expect([topOf(30_000), topOf(30_009), drawn()]).toEqual([0, 450, 50]);
  await twoFrames();
  expect([topOf(30_000), drawn()]).toEqual([0, 50]);
  end();
});

test('a grid keeps its column, and its short last row can be reached', () => {
  const { end } = show({ itemCount: 8, numColumns: 3, columnGap: 10, itemLength: 200 });
  const widths = [0, 1, 2].map((index) => cell(index)?.parentElement?.getBoundingClientRect());
  expect(widths.map((rect) => [rect?.left, rect?.width])).toEqual(
    [
      [0, 380 / 3],
      [380 / 3 + 10, 380 / 3],
      [760 / 3 + 20, 380 / 3],
    ].map((pair) => pair.map((value) => expect.closeTo(value, 1))),
  );
  cell(2)?.focus();
  press('ArrowDown');
  expect(focused()).toBe('item 5');
  press('ArrowDown');
  expect(focused()).toBe('item 7');
  end();
});

test('a rail is as high as its items, and right leads along it', () => {
  const rail = { horizontal: true, itemCount: 500, itemLength: 120, keepDrawn: [{ first: 499, last: 499 }] };
  const { end } = show({ ...rail, style: { flexGrow: 0, width: 400, alignSelf: 'flex-start' } });
  expect(document.querySelector<HTMLElement>('[data-testid=list]')?.offsetHeight).toBe(40);
  cell(0)?.focus();
  press(...Array(30).fill('ArrowRight'));
  const leftOf = (index: number) => cell(index)?.getBoundingClientRect().left;
  expect([focused(), leftOf(30), leftOf(499)]).toEqual(['item 30', 280, 280 + 469 * 120]);
  end();
});

test('a list longer than any element can be', async () => {
  const count = 2_147_483_647;
  const { list, end } = show({ itemCount: count, initialScrollIndex: 500 });
  expect(topOf(500)).toBe(0);
  list.scrollToIndex({ index: 1_000_000_000, animated: false });
  await expect.poll(() => topOf(1_000_000_000)).toBe(0);
  cell(1_000_000_000)?.focus();
  press(...Array(30).fill('ArrowDown'));
  expect([focused(), topOf(1_000_000_030)]).toEqual(['item 1000000030', 460]);
  list.scrollToEnd({ animated: false });
  await expect.poll(() => topOf(count - 1)).toBe(450);
  end();
});

test('reports: the end once for each length, and what has shown for a while', async () => {
  const onEndReached = vi.fn();
  const onVisibleItemsChange = vi.fn();
  const { list, render, end } = show({
    itemCount: 100,
    onEndReached,
    onVisibleItemsChange,
    visibleItems: { share: 0.3, forMs: 50 },
  });
  await expect.poll(() => onVisibleItemsChange.mock.lastCall).toEqual([{ first: 0, last: 9 }]);
  expect(onEndReached).not.toHaveBeenCalled();
  list.scrollToOffset({ offset: 4420, animated: false });
  list.scrollToOffset({ offset: 4440, animated: false });
  await expect.poll(() => onVisibleItemsChange.mock.lastCall).toEqual([{ first: 89, last: 98 }]);
  expect(onEndReached).toHaveBeenCalledOnce();
  render({ itemCount: 102 });
  await expect.poll(() => onEndReached.mock.calls.length).toBe(2);
  end();
});

test('a list pulled down from its start is loaded anew', () => {
  const onRefresh = vi.fn();
  const { end } = show({ refreshControl: <RefreshControl refreshing={false} onRefresh={onRefresh} /> });
  const list = document.querySelector('[data-testid=list]') as HTMLElement;
  const pull = (distance: number) => {
    const touch = (clientY: number) => [new Touch({ identifier: 1, target: list, clientY })];
    list.dispatchEvent(new TouchEvent('touchstart', { touches: touch(100) }));
    list.dispatchEvent(new TouchEvent('touchmove', { touches: touch(100 + distance) }));
    list.dispatchEvent(new TouchEvent('touchend'));
  };
  pull(60);
  expect(onRefresh).not.toHaveBeenCalled();
  pull(160);
  expect(onRefresh).toHaveBeenCalledOnce();
  list.scrollTop = 200;
  pull(160);
  expect(onRefresh).toHaveBeenCalledOnce();
  end();
});

test('the sign for loading anew turns only while that goes on', () => {
  const turning = () => document.getAnimations().filter(({ playState }) => playState === 'running').length;
  const { render, end } = show({ refreshControl: <RefreshControl refreshing={false} /> });
  expect(turning()).toBe(0);
  render({ refreshControl: <RefreshControl refreshing /> });
  expect(turning()).toBe(1);
  end();
});
