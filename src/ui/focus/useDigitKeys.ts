import { useContext, useEffect, useEffectEvent } from 'react';
import { FocusRootContext, remoteControl } from './remote';

/**
 * Lets the remote's digits write into a form that asks for a number, whatever has the focus there, and its delete key
 * take them back. Where the form is empty, that key leads back. A text field that is edited keeps both. Silent off TV.
 */
export function useDigitKeys(isEmpty: boolean, onDigit: (digit: string) => void, onDelete: () => void): void {
  const root = useContext(FocusRootContext);
  const write = useEffectEvent((digit: string | null) => {
    if (digit) onDigit(digit);
    else if (isEmpty) return false;
    else onDelete();
    return true;
  });
  useEffect(() => remoteControl.handleDigits(root, (digit) => write(digit)), [root]);
}
