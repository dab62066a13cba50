/*
 * Works two settings fields in a real browser with the keys of an Android TV remote, and checks
 * where focus, keyboard and text stand after each step. Both tests render the same form, whose
 * callbacks write to one shared log and whose second field leaves its element in a shared
 * variable. Most waits are polls, because keyboard and focus may change later than the key press
 * that causes it.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';
import type { ThemedTextInputElement } from './ThemedTextInput';

// Static imports run before any statement of a module. The modules below are therefore awaited
// imports, so that they load with the Android TV facts already in place.
installNativeModules({ deviceFacts: androidTv() });
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { keyboard, pressRemoteKey, showAlert, useHardwareBack, View } = await import('../../ui/ui');
const { SettingsTextInput } = await import('./SettingsTextInput');

const colors = { backgroundColor: '#111', borderColor: '#333', textColor: '#fff' };
const log: string[] = [];
let field: ThemedTextInputElement | null = null;

function Form() {
  // push returns the new length, so the comparison holds each time and the handler answers true.
  useHardwareBack(() => log.push('left the screen') > 0);
  return (
    <View>
      <SettingsTextInput {...colors} defaultValue="abc" placeholder="Password" secureTextEntry />
      <SettingsTextInput
        {...colors}
        ref={(element) => {
          field = element;
        }}
        onChangeText={(text) => log.push(text)}
        onSubmitEditing={() => log.push(`submitted on ${focused()}`)}
        placeholder="Name"
      />
    </View>
  );
}

/**
 * A field at rest gives its label, such as "Name". The bare input that is being edited has none
 * and gives its tag, "INPUT", so one value tells both states apart.
 */
const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.tagName;
const shown = (label: string) => document.querySelector(`[role=button][aria-label="${label}"]`)?.textContent;

test('the remote passes over a field; OK edits it, and back or the return key give the focus back', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const form = (
    <ThemeProvider>
      <Form />
    </ThemeProvider>
  );
  // Without flushSync the buttons might not be in the document yet when the next line looks for
  // one.
  flushSync(() => root.render(form));
  document.querySelector<HTMLElement>('[role=button]')?.focus();
  expect(shown('Password')).toBe('***');
  pressRemoteKey('ArrowDown');
  expect([focused(), keyboard.isVisible()]).toEqual(['Name', false]);

  pressRemoteKey('Enter');
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  expect([document.activeElement?.tagName, field?.isTVEditing?.()]).toEqual(['INPUT', true]);
  const { x, y, height } = (document.activeElement as HTMLElement).getBoundingClientRect();
  // The point lies 5 pixels inside the left edge at half the height. The topmost element there
  // must be the input, which fails if the box that shows the text lies over it.
  expect(document.elementFromPoint(x + 5, y + height / 2)?.tagName, 'nothing covers the text').toBe('INPUT');
  await userEvent.keyboard('Vi');
  pressRemoteKey('Escape');
  await expect.poll(() => [focused(), keyboard.isVisible(), shown('Name')]).toEqual(['Name', false, 'Vi']);

  pressRemoteKey('Enter');
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  await userEvent.keyboard('a');
  // To the return key, in the corner of the on-screen keyboard.
  for (const key of ['ArrowLeft', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter']) pressRemoteKey(key);
  await expect.poll(() => [focused(), keyboard.isVisible()]).toEqual(['Name', false]);
  // Each character reports the whole text so far, and the second edit goes on from "Vi".
  // Submitting runs before the focus goes back, hence INPUT. splice also empties the log for the
  // checks that follow.
  expect(log.splice(0)).toEqual(['V', 'Vi', 'Via', 'submitted on INPUT']);

  flushSync(() => field?.clear());
  expect([shown('Name'), ...log.splice(0)]).toEqual(['Name', '']);
  // With no edit under way the same key reaches the handler of the form. The Escape that ended the
  // edit above left no such entry.
  pressRemoteKey('Escape');
  expect(log).toEqual(['left the screen']);
  root.unmount();
});

test('an alert that interrupts an edit gives the focus back to the field', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() =>
    root.render(
      <ThemeProvider>
        <Form />
      </ThemeProvider>,
    ),
  );
  document.querySelector<HTMLElement>('[role=button][aria-label=Name]')?.focus();
  pressRemoteKey('Enter');
  // The alert must not come before the edit has really begun, or nothing would be interrupted.
  await expect.poll(() => keyboard.isVisible()).toBe(true);
  showAlert('An update is ready');
  await expect.poll(() => document.activeElement?.textContent).toBe('OK');
  expect(keyboard.isVisible()).toBe(false);
  pressRemoteKey('Enter');
  await expect.poll(focused).toBe('Name');
  root.unmount();
});
