/*
 * Opens a startup prompt, shows an alert and ends the prompt once a button or a dismissal has been
 * handled.
 */
import { beginStartupPrompt } from '../state/startup/startupPrompts';
import { type AlertButton, type AlertOptions, showAlert } from '../ui/ui';

/** An alert for which the home screen's other offers wait. */
export function showStartupAlert(
  title: string,
  message: string,
  buttons: readonly AlertButton[] = [{ text: 'OK' }],
  options: AlertOptions = {},
): void {
  const end = beginStartupPrompt();
  const thenEnd = (run?: () => void) => () => {
    try {
      run?.();
    } finally {
      // Runs even if the button's own handler throws; otherwise the prompt would stay open.
      end();
    }
  };
  showAlert(
    title,
    message,
    buttons.map((button) => ({ ...button, onPress: thenEnd(button.onPress) })),
    { ...options, onDismiss: thenEnd(options.onDismiss) },
  );
}
