import type { Off } from '../../native/off';

export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  onPress?(): void;
}

export interface AlertOptions {
  /** The back key or a press outside dismisses it. Else only a button closes it. */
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

export const openAlerts = () => open;

export function onAlertsChange(run: () => void): Off {
  drawers.add(run);
  return () => drawers.delete(run);
}
