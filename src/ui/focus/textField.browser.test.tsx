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

  // "s", "x", the signs row, the last row, and along it to the return key.
  press('ArrowDown', 'ArrowDown', 'ArrowDown', ...Array(6).fill('ArrowRight'), 'Enter');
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

test('the keyboard lies beside its field, wherever that stands', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  for (const top of [0, 240, 330, 600]) {
    flushSync(() =>
      root.render(<TextInput key={top} testID="field" style={{ position: 'absolute', top, height: 50 }} />),
    );
    field().focus();
    const board = () => document.querySelector('[data-testid=on-screen-keyboard]')?.getBoundingClientRect();
    await expect.poll(board).toBeDefined();
    const { top: from = 0, bottom: to = 0, height = 0 } = board() ?? {};
    expect({
      top,
      isFree: to <= top || from >= top + 50,
      isInside: from >= 0 && to <= window.innerHeight,
    }).toEqual({
      top,
      isFree: true,
      isInside: true,
    });
    expect(height).toBeGreaterThan(200);
  }
  root.unmount();
});
