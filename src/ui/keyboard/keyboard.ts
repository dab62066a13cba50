import { deviceFacts } from '../../native/deviceFacts';
import type { Off } from '../../native/off';
import { focusEngine } from '../focus/remote';
import { type TextField, textEditing } from '../focus/textEditing';
import type { TvElement } from '../focus/tvProps';
import { startOnScreenKeyboard } from './OnScreenKeyboard';

/** The keyboard on the screen: drawn by the app on TV, by the device on a phone. */
export interface Keyboard {
  isVisible(): boolean;
  /** Begins to edit a field that holds focus. Missing where the device shows its keyboard by itself. */
  show?(field: TvElement): void;
  hide(): void;
  subscribe(run: (visible: boolean) => void): Off;
}

const isTextField = (element: unknown): element is TextField =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;

const tvKeyboard: Keyboard = {
  isVisible: () => textEditing.field !== null,
  show(field) {
    if (isTextField(field) && focusEngine.holder?.view === field) textEditing.begin(field);
  },
  hide: () => void textEditing.end(),
  subscribe: (run) => textEditing.subscribe(() => queueMicrotask(() => run(textEditing.field !== null))),
};

// A device shows its keyboard exactly while a text field has focus.
const phoneKeyboard: Keyboard = {
  isVisible: () => isTextField(document.activeElement),
  hide() {
    if (isTextField(document.activeElement)) document.activeElement.blur();
  },
  subscribe(run) {
    const report = () => queueMicrotask(() => run(phoneKeyboard.isVisible()));
    document.addEventListener('focusin', report);
    document.addEventListener('focusout', report);
    return () => {
      document.removeEventListener('focusin', report);
      document.removeEventListener('focusout', report);
    };
  },
};

export const keyboard = deviceFacts.isTV ? tvKeyboard : phoneKeyboard;

if (deviceFacts.isTV && typeof document !== 'undefined') startOnScreenKeyboard();
