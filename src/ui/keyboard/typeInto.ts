import { type TextField, textEditing } from '../focus/textEditing';

/**
 * The browser's own editing commands keep caret, selection, length limit and undo, and the field's component hears
 * of the change as of any typed key.
 */
export function insertText(text: string): void {
  document.execCommand('insertText', false, text);
  showEnd();
}

export function deleteBackwards(): void {
  document.execCommand('delete');
  showEnd();
}

/** The browser follows the caret of typed keys alone: whatever did not fit into the field was written unseen. */
export function showEnd(field = textEditing.field): void {
  if (field && field.selectionEnd === field.value.length) field.scrollLeft = field.scrollWidth;
}

/** The field's own return key: it submits, or begins a new line. */
export function pressReturn(field: TextField): void {
  textEditing.isTyping = true;
  const isUntouched = field.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Enter', code: 'Enter', bubbles: true, cancelable: true }),
  );
  textEditing.isTyping = false;
  if (isUntouched && field instanceof HTMLTextAreaElement) insertText('\n');
}
