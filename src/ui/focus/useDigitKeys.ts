import { useContext, useEffect, useEffectEvent } from 'react';
import { FocusRootContext, remoteControl } from './remote';

/**
 * Lets the remote's digits write into a form that asks for a number, whatever has the focus there, and its delete key
 * take them back. A text field that is edited keeps both. Silent off TV.
 */
export function useDigitKeys(onDigit: (digit: string) => void, onDelete: () => void): void {
  const root = useContext(FocusRootContext);
  const write = useEffectEvent((digit: string | null) => (digit ? onDigit(digit) : onDelete()));
  useEffect(() => remoteControl.handleDigits(root, (digit) => write(digit)), [root]);
}
