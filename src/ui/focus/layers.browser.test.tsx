import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { Modal, pressRemoteKey, Pressable, showAlert, useRemoteEvents, View } = await import('../ui');

const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};

function show(content: React.ReactNode) {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(content));
  return root;
}

function Screen({ onPress, onEvent }: { onPress?(): void; onEvent?(type: string): void }) {
  const [isOpen, setOpen] = useState(false);
  useRemoteEvents(({ eventType }) => onEvent?.(eventType));
  return (
    <View>
      <Modal transparent visible={isOpen} onRequestClose={() => setOpen(false)}>
        <Pressable hasTVPreferredFocus testID="entry" style={{ height: 40 }} onPress={onPress} />
        <Pressable testID="other" style={{ height: 40 }} />
      </Modal>
      <Pressable testID="first" style={{ height: 40 }} />
      <Pressable testID="menu" style={{ height: 40 }} onPress={() => setOpen(true)} focusable={!isOpen} />
    </View>
  );
}

test('OK opens a menu whose first entry has focus and is not pressed; back returns focus', async () => {
  const onPress = vi.fn();
  const onEvent = vi.fn();
  const root = show(<Screen onPress={onPress} onEvent={onEvent} />);
  document.querySelector<HTMLElement>('[data-testid=first]')?.focus();
  press('ArrowDown', 'Enter');
  await expect.poll(focused).toBe('entry');
  expect(onPress).not.toHaveBeenCalled();
  onEvent.mockClear();
  press('ArrowDown');
  expect(focused()).toBe('other');
  press('ArrowUp', 'Enter');
  expect(onPress).toHaveBeenCalledOnce();
  expect(onEvent, 'the screen below hears nothing').not.toHaveBeenCalled();
  press('Escape');
  expect(focused()).toBe('menu');
  root.unmount();
});

function TwoDialogs({ onRowFocus }: { onRowFocus(): void }) {
  const [dialog, setDialog] = useState('');
  const open = (name: string) => (
    <Modal key={name} visible={dialog === name} onRequestClose={() => setDialog('')}>
      <Pressable hasTVPreferredFocus testID={name} onPress={() => setDialog('question')} />
    </Modal>
  );
  return (
    <View>
      <Pressable testID="row" onPress={() => setDialog('menu')} onFocus={onRowFocus} />
      {['menu', 'question'].map(open)}
    </View>
  );
}

test('one dialog takes the place of another, and what lies below hears nothing of it', async () => {
  const heard: string[] = [];
  const root = show(<TwoDialogs onRowFocus={() => heard.push('focus')} />);
  document.querySelector<HTMLElement>('[data-testid=row]')?.focus();
  press('Enter');
  await expect.poll(focused).toBe('menu');
  press('Enter');
  await expect.poll(focused).toBe('question');
  expect(heard).toEqual(['focus']);
  press('Escape');
  expect([focused(), heard]).toEqual(['row', ['focus', 'focus']]);
  root.unmount();
});

test('an alert asks above everything and reports one answer', async () => {
  const root = show(<Screen />);
  document.querySelector<HTMLElement>('[data-testid=menu]')?.focus();
  const answers: string[] = [];
  const button = (text: string) => ({ text, onPress: () => void answers.push(text) });
  showAlert('Keep it?', 'For good.', [button('Yes'), button('No')], {
    onDismiss: () => void answers.push('dismissed'),
  });
  await expect.poll(() => document.activeElement?.textContent).toBe('Yes');
  press('Escape', 'ArrowRight', 'ArrowRight');
  expect(document.activeElement?.textContent, 'only an answer closes it').toBe('No');
  press('Enter');
  await expect.poll(() => answers).toEqual(['No']);
  expect(focused()).toBe('menu');
  root.unmount();
});

test('the back key closes an alert that can be cancelled or only tells something', async () => {
  const answers: string[] = [];
  const onPress = (text: string) => () => void answers.push(text);
  const cancel = { text: 'Cancel', style: 'cancel', onPress: onPress('Cancel') } as const;
  const remove = { text: 'Delete', style: 'destructive', onPress: onPress('Delete') } as const;
  const onDismiss = onPress('dismissed');
  const alerts: [Parameters<typeof showAlert>, string[]][] = [
    [['Wrong PIN'], []],
    [['Saved', '', [{ text: 'OK', onPress: onPress('OK') }]], ['OK']],
    [['Delete?', '', [remove, cancel]], ['Cancel']],
    [['Delete?', '', [cancel, remove], { cancelable: true, onDismiss }], ['dismissed']],
  ];
  for (const [alert, answer] of alerts) {
    showAlert(...alert);
    await expect.poll(() => document.querySelector('[role=alertdialog]')?.ariaLabel).toBe(alert[0]);
    press('Escape');
    await expect.poll(() => document.querySelector('[role=alertdialog]')).toBeNull();
    expect(answers.splice(0)).toEqual(answer);
  }
});

test('a click presses, a held key is a long press, and the browser does not scroll or click as well', async () => {
  const log: string[] = [];
  const root = show(
    <View onFocusCapture={() => log.push('captured')}>
      {['a', 'b'].map((name) => (
        <Pressable
          key={name}
          testID={name}
          style={({ focused: isFocused }) => ({ height: 40, width: isFocused ? 200 : 100 })}
          onFocus={() => log.push(`${name} focus`)}
          onBlur={() => log.push(`${name} blur`)}
          onPress={() => log.push(`${name} press`)}
          onLongPress={name === 'b' ? () => log.push('b long press') : undefined}
        />
      ))}
    </View>,
  );
  await userEvent.click(document.querySelector('[data-testid=a]') as Element);
  expect(log.splice(0)).toEqual(['captured', 'a focus', 'a press']);
  expect((document.activeElement as HTMLElement).offsetWidth).toBe(200);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(log.splice(0)).toEqual(['a blur', 'captured', 'b focus', 'b press']);
  await userEvent.keyboard('{Enter>}');
  await expect.poll(() => log.splice(0)).toEqual(['b long press']);
  await userEvent.keyboard('{/Enter}');
  expect(log).toEqual([]);
  root.unmount();
});
