import type { Off } from '../../native/off';

export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  onPress?(): void;
}

export interface AlertOptions {
  /** The back key or a press outside dismisses it. */
  cancelable?: boolean;
  onDismiss?(): void;
}

export interface OpenAlert {
  id: number;
  title: string;
  message?: string;
  buttons: readonly AlertButton[];
  options: AlertOptions;
}

let lastId = 0;
let open: readonly OpenAlert[] = [];
const drawers = new Set<() => void>();

function change(next: readonly OpenAlert[]): void {
  open = next;
  for (const draw of drawers) draw();
}

/** The newest one is on top. Exactly one of its buttons or the dismissal is reported. */
export function showAlert(
  title: string,
  message?: string,
  buttons: readonly AlertButton[] = [{ text: 'OK' }],
  options: AlertOptions = {},
): void {
  lastId += 1;
  change([...open, { id: lastId, title, message, buttons, options }]);
  void import('./AlertHost').then(({ startAlertHost }) => startAlertHost());
}

/** Closes an alert; a second answer to the same one counts for nothing. */
export function closeAlert(alert: OpenAlert, answer?: () => void): void {
  if (!open.includes(alert)) return;
  change(open.filter((other) => other !== alert));
  if (answer) queueMicrotask(answer);
}

/** Where an alert cannot be dismissed, the back key presses the button that cancels, or the only one. */
export function backOutOfAlert(alert: OpenAlert): void {
  const { buttons, options } = alert;
  const wayOut = buttons.length === 1 ? buttons[0] : buttons.find(({ style }) => style === 'cancel');
  if (options.cancelable) closeAlert(alert, options.onDismiss);
  else if (wayOut) closeAlert(alert, wayOut.onPress);
}

export const openAlerts = () => open;

export function onAlertsChange(run: () => void): Off {
  drawers.add(run);
  return () => drawers.delete(run);
}
