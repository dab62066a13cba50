import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { keyboard, pressRemoteKey, Pressable, TextInput, useHardwareBack, View } = await import('../ui');

const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const field = () => document.querySelector<HTMLInputElement>('[data-testid=field]') as HTMLInputElement;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const log: string[] = [];

function Form() {
  const [text, setText] = useState('');
  useHardwareBack(() => log.push('left the screen') > 0);
  return (
    <View>
      <Pressable testID="above" style={{ height: 40 }} />
      <TextInput
        testID="field"
        value={text}
        onChangeText={(next) => {
          log.push(next);
          setText(next);
        }}
        onSubmitEditing={() => log.push('submitted')}
        onBlur={() => log.push('blur')}
        autoCapitalize="none"
        maxLength={5}
        returnKeyType="search"
      />
    </View>
  );
}

test('the D-pad types on the screen keyboard, a real one types into the field', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<Form />));
  document.querySelector<HTMLElement>('[data-testid=above]')?.focus();
  press('ArrowDown');
  expect(focused()).toBe('field');
  await expect.poll(() => document.querySelector('[data-testid=on-screen-keyboard]')).not.toBe(null);

  // From "q": "w", then up to "2", then the letter below "w".
  press('ArrowRight', 'Enter', 'ArrowUp', 'Enter', 'ArrowDown', 'ArrowDown', 'Enter');
  expect([field().value, focused()]).toEqual(['w2s', 'field']);
  await userEvent.keyboard('xyz');
  expect(field().value, 'the length limit holds for both').toBe('w2sxy');
  expect(log.splice(0)).toEqual(['w', 'w2', 'w2s', 'w2sx', 'w2sxy']);

  // Down to the last row, and over its edge to the return key.
  press('ArrowDown', 'ArrowDown', 'ArrowLeft', 'Enter');
  expect(log.splice(0)).toEqual(['submitted']);
  await expect.poll(() => keyboard.isVisible()).toBe(false);
  expect(log.splice(0)).toEqual(['blur']);

  press('ArrowDown');
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  await userEvent.keyboard('{Backspace}{Enter}');
  await expect.poll(() => keyboard.isVisible()).toBe(false);
  expect(log.splice(0), 'the return key of a real keyboard').toEqual(['w2sx', 'submitted', 'blur']);
  root.unmount();
});

function AddressField() {
  const [address, setAddress] = useState('');
  const field = { keyboardType: 'url', onChangeText: setAddress, testID: 'field', value: address } as const;
  return <TextInput {...field} secureTextEntry={address.includes('=')} />;
}

test('a secret is hidden, and in no field whose text the browser would offer to keep', () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<TextInput keyboardType="number-pad" secureTextEntry testID="field" />));
  const look = getComputedStyle(field()).getPropertyValue('-webkit-text-security');
  expect([look, field().type, field().autocomplete]).toEqual(['disc', 'text', 'off']);
  root.unmount();
});

test('an address stays in order when it hides itself and its login while people type', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<AddressField />));
  const isHidden = () => getComputedStyle(field()).getPropertyValue('-webkit-text-security') === 'disc';
  field().focus();
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  await userEvent.keyboard('http://tv.example/?token=abc');
  expect([field().value, isHidden()]).toEqual(['http://tv.example/?token=abc', true]);
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}{Backspace}s/1');
  expect([field().value, isHidden()]).toEqual(['http://tv.example/?tokens/1', false]);
  root.unmount();
});

test('an address that is longer than its field shows the end, where people type', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<AddressField />));
  const isEndSeen = () => field().scrollLeft + field().clientWidth >= field().scrollWidth - 1;
  field().focus();
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  while (field().scrollWidth <= field().clientWidth) press('Enter');
  press('Enter');
  expect(isEndSeen()).toBe(true);
  keyboard.hide();
  await expect.poll(() => keyboard.isVisible()).toBe(false);
  field().scrollLeft = 0;
  keyboard.show?.(field());
  await expect.poll(isEndSeen, { message: 'also when they come back to it' }).toBe(true);
  root.unmount();
});

test('the letters are back in their places after the signs of an address', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<AddressField />));
  field().focus();
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  const keys = () => Array.from(document.querySelectorAll('[data-key]'), (key) => key.textContent);
  const letters = keys();
  press('ArrowLeft', 'Enter');
  expect(keys()).toContain('%');
  press('Enter');
  expect(keys()).toEqual(letters);
  root.unmount();
});

test('the keyboard stands at the foot of the screen, and every field above it', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const boards = new Set<string>();
  const bottom = window.innerHeight - 50;
  for (const [top, inputMode] of [
    [0, 'text'],
    [bottom / 2, 'url'],
    [bottom, 'numeric'],
  ] as const) {
    flushSync(() =>
      root.render(
        <TextInput
          key={top}
          inputMode={inputMode}
          testID="field"
          style={{ position: 'absolute', top, height: 50 }}
        />,
      ),
    );
    field().focus();
    const board = () => document.querySelector('[data-testid=on-screen-keyboard]')?.getBoundingClientRect();
    await expect.poll(board).toBeDefined();
    const { top: edge = 0, bottom: foot = 0 } = board() ?? {};
    boards.add(`${edge} to ${foot}`);
    const place = field().getBoundingClientRect();
    expect([place.top >= 0, place.bottom < edge], inputMode).toEqual([true, true]);
  }
  expect([...boards]).toEqual([`${window.innerHeight - 248} to ${window.innerHeight}`]);
  keyboard.hide();
  // What was lifted is back.
  await expect.poll(() => field().getBoundingClientRect().top).toBe(bottom);
  root.unmount();
});

test('a Greek title is written with the remote alone', async () => {
  document.documentElement.lang = 'el';
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<TextInput autoCapitalize="none" testID="field" />));
  field().focus();
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  const key = (label: string) =>
    Array.from(document.querySelectorAll<HTMLElement>('[data-key]')).find(
      (each) => each.textContent === label,
    );
  expect(key('q'), 'every field begins with Latin letters').toBeDefined();
  press('ArrowUp', 'ArrowUp', 'Enter');
  for (const letter of 'ελένη') flushSync(() => key(letter)?.click());
  expect(field().value).toBe('ελένη');
  press('Enter');
  expect(key('%'), 'the signs come next').toBeDefined();
  press('Enter');
  expect(key('q')).toBeDefined();
  root.unmount();
  document.documentElement.lang = '';
});
