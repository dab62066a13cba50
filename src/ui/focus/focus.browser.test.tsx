import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { pressRemoteKey, Pressable, ScrollView, tagOf, TextInput, TVFocusGuideView, useRemoteEvents, View } =
  await import('../ui');

const find = (name: string) => document.querySelector(`[data-testid="${name}"]`) as HTMLElement;
const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const after = (...keys: string[]) =>
  keys.map((key) => {
    pressRemoteKey(`Arrow${key}`);
    return focused();
  });

function show(content: React.ReactNode) {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const draw = (next: React.ReactNode) =>
    flushSync(() => root.render(<View style={{ width: 1000, height: 600 }}>{next}</View>));
  draw(content);
  return { draw, end: () => root.unmount() };
}

/** What the focus has left goes to the end. */
function ListInMotion() {
  const [names, setNames] = useState(['a', 'b', 'c']);
  const putLast = (left: string) => setNames([...names.filter((name) => name !== left), left]);
  return names.map((name) => (
    <Pressable key={name} onBlur={() => putLast(name)} style={{ height: 40 }} testID={name} />
  ));
}

test('what can hold focus: also what cannot be seen or touched, but nothing that is not displayed', async () => {
  const row = { height: 40 };
  const { end } = show(
    <TVFocusGuideView autoFocus>
      <View style={row} testID="box" />
      <Pressable style={row} testID="disabled by itself" disabled />
      <Pressable style={row} testID="first" />
      <Pressable style={{ ...row, opacity: 0 }} testID="transparent" pointerEvents="none" />
      <Pressable style={{ ...row, display: 'none' }} testID="not displayed" />
      <Pressable style={row} testID="not focusable" focusable={false} />
      <Pressable style={row} testID="disabled" focusable disabled />
      <View style={row} testID="focusable box" focusable />
    </TVFocusGuideView>,
  );
  await expect.poll(focused).toBe('first');
  expect(after('Down', 'Down', 'Down', 'Down')).toEqual([
    'transparent',
    'disabled',
    'focusable box',
    'focusable box',
  ]);
  end();
});

test('focus in a part of the screen that gets hidden is lost, and the next key finds what shows', () => {
  const log: string[] = [];
  const tab = (name: string, isShown: boolean) => (
    <View key={name} style={{ display: isShown ? 'flex' : 'none' }}>
      <TVFocusGuideView autoFocus style={{ marginLeft: 300 }}>
        <Pressable testID={name} style={{ height: 40 }} onBlur={() => log.push(`${name} blur`)} />
      </TVFocusGuideView>
    </View>
  );
  const screen = (shown: string) => (
    <>
      {['films', 'series'].map((name) => tab(name, name === shown))}
      <Pressable testID="sidebar" style={{ width: 100, height: 40 }} />
    </>
  );
  const { draw, end } = show(screen('films'));
  find('films').focus();
  draw(screen('series'));
  expect([after('Down'), log]).toEqual([['series'], ['films blur']]);
  end();
});

test('an item that gets another place in its list keeps the focus, also that of the browser', async () => {
  const list = (...names: string[]) => names.map((name) => <Pressable key={name} testID={name} />);
  const { draw, end } = show(list('a', 'b', 'c'));
  find('a').focus();
  await expect.poll(focused).toBe('a');
  draw(list('b', 'c', 'a'));
  expect(focused()).toBe('a');
  end();
});

test('the focus that a key has moved on stays there, also when the list changes its order with it', async () => {
  const { end } = show(<ListInMotion />);
  find('a').focus();
  await expect.poll(focused).toBe('a');
  expect(after('Down', 'Down')).toEqual(['b', 'c']);
  end();
});

test('a tag belongs to one element while it is mounted; links and focus events name it', () => {
  const heard: (number | undefined)[] = [];
  const item = (name: string, top: number, nextFocusRight?: number) => (
    <Pressable
      key={name}
      testID={name}
      nextFocusRight={nextFocusRight}
      style={{ position: 'absolute', top, width: 100, height: 40 }}
    />
  );
  const screen = (...items: React.ReactNode[]) => (
    <View onFocusCapture={({ target }) => heard.push(tagOf(target))}>{items}</View>
  );
  const { draw, end } = show(screen(item('a', 0), item('b', 50), item('c', 100)));
  const c = find('c');
  const tag = tagOf(c) as number;
  draw(screen(item('a', 0, tag), item('b', 50), item('c', 100)));
  find('a').focus();
  expect(after('Right')).toEqual(['c']);
  expect(heard).toEqual([tagOf(find('a')), tag]);

  draw(screen(item('a', 0, tag), item('b', 50)));
  expect(tagOf(c)).toBe(undefined);
  draw(screen(item('a', 0, tag), item('b', 50), item('c', 100)));
  expect(tagOf(find('c'))).toBeGreaterThan(tag);
  find('a').focus();
  expect(after('Right'), 'a link to nobody counts as none').toEqual(['a']);
  end();
});

test('scrollers move by the least distance that shows an element with its ring, and to the middle where that is asked for', () => {
  const rail = (name: string) => (
    <ScrollView key={name} horizontal testID={name} style={{ flexGrow: 0, width: 300 }}>
      {[0, 1, 2, 3].map((index) => (
        <Pressable key={index} testID={`${name} ${index}`} style={{ width: 120, height: 100 }} />
      ))}
    </ScrollView>
  );
  const { end } = show(
    <>
      <ScrollView testID="page" style={{ flexGrow: 0, height: 250 }}>
        {['x', 'y', 'z'].map(rail)}
      </ScrollView>
      <ScrollView testID="menu" style={{ flexGrow: 0, height: 150 }}>
        {[0, 1, 2, 3, 4].map((index) => (
          <View key={index} scrollSnapAlign="center">
            <Pressable testID={`entry ${index}`} style={{ height: 50 }} />
          </View>
        ))}
      </ScrollView>
    </>,
  );
  find('x 0').focus();
  expect(after('Right', 'Right', 'Down', 'Down')).toEqual(['x 1', 'x 2', 'y 2', 'z 2']);
  expect([find('x').scrollLeft, find('y').scrollLeft, find('page').scrollTop]).toEqual([65, 65, 50]);
  expect(after('Down', 'Down', 'Down')).toEqual(['entry 0', 'entry 1', 'entry 2']);
  expect(find('menu').scrollTop).toBe(50);
  end();
});

test('in full screen the browser opens nothing of its own for a remote, and still lets people edit and leave', async () => {
  const lines = vi.spyOn(screen, 'height', 'get').mockReturnValue(1);
  vi.spyOn(screen, 'width', 'get').mockReturnValue(1);
  onTestFinished(() => void vi.restoreAllMocks());
  const { end } = show(<TextInput accessibilityLabel="name" />);
  onTestFinished(end);
  const isLeftToBrowser = (keys: string) => {
    const [key = '', ...held] = keys.split(' ').reverse();
    const [ctrlKey, altKey, shiftKey] = ['Ctrl', 'Alt', 'Shift'].map((name) => held.includes(name));
    const code = { ς: 'KeyW' }[key];
    const options = { key, code, ctrlKey, altKey, shiftKey, cancelable: true };
    return document.body.dispatchEvent(new KeyboardEvent('keydown', { ...options, bubbles: true }));
  };
  const zooms = () => document.body.dispatchEvent(new WheelEvent('wheel', { ...held, bubbles: true }));
  const held = { ctrlKey: true, cancelable: true };
  // Print, print by the system, find, load anew, go back, help, find, load anew, a question, tools for developers.
  const opening = ['Ctrl p', 'Ctrl P', 'Ctrl f', 'Ctrl r', 'Alt ArrowLeft', 'F1', 'F3', 'F5', 'F7', 'F12'];
  expect([...opening, 'BrowserRefresh'].filter(isLeftToBrowser)).toEqual([]);
  expect(zooms()).toBe(false);
  const leaving = ['Alt F4', 'Ctrl w', 'Ctrl ς', 'F11', 'q'];
  expect(leaving.filter(isLeftToBrowser)).toEqual(leaving);

  await expect.poll(() => pressRemoteKey('ArrowDown') ?? document.activeElement?.ariaLabel).toBe('name');
  pressRemoteKey('Enter');
  const editing = ['Ctrl a', 'Ctrl v', 'Ctrl ArrowLeft', 'Ctrl Shift z', 'Ctrl Alt @'];
  expect([...editing, 'Ctrl p', 'Ctrl Shift c', 'Alt ArrowLeft', 'F1'].filter(isLeftToBrowser)).toEqual(
    editing,
  );
  pressRemoteKey('Escape');

  lines.mockReturnValue(10_000);
  expect(opening.filter(isLeftToBrowser), 'in an ordinary window').toEqual(opening);
  expect(zooms()).toBe(true);
});

function Listener({ heard }: { heard: string[] }) {
  useRemoteEvents(({ eventType }) => heard.push(eventType));
  return null;
}

test('remotes that press the shortcuts of a media centre pause with them and lead to the channel before', async () => {
  vi.spyOn(screen, 'height', 'get').mockReturnValue(1);
  vi.spyOn(screen, 'width', 'get').mockReturnValue(1);
  onTestFinished(() => void vi.restoreAllMocks());
  const heard: string[] = [];
  const { end } = show(<Listener heard={heard} />);
  onTestFinished(end);
  const hold = (code: string, key: string, { ctrlKey = true, shiftKey = false } = {}) => {
    for (const repeat of [false, true])
      document.body.dispatchEvent(
        new KeyboardEvent('keydown', { code, key, ctrlKey, shiftKey, repeat, bubbles: true }),
      );
  };
  await expect.poll(() => pressRemoteKey('PageUp') ?? heard.length).toBeGreaterThan(0);
  heard.length = 0;
  hold('KeyP', 'p');
  hold('KeyP', 'Π');
  hold('KeyB', 'B');
  hold('KeyF', 'f');
  hold('KeyP', 'p', { ctrlKey: false });
  expect(heard.splice(0)).toEqual(['playPause', 'playPause', 'rewind']);

  const video = document.body.appendChild(document.createElement('video'));
  onTestFinished(() => video.remove());
  hold('KeyP', 'P', { shiftKey: true });
  expect(heard.splice(0), '"play", when all is still').toEqual(['playPause']);
  vi.spyOn(video, 'paused', 'get').mockReturnValue(false);
  hold('KeyP', 'P', { shiftKey: true });
  expect(heard, '"play", when it plays').toEqual([]);
});
