import type { Off } from '../../native/off';

let open = 0;
const listeners = new Set<() => void>();

function count(change: 1 | -1): void {
  const wasBusy = getStartupPromptsBusy();
  open += change;
  if (getStartupPromptsBusy() !== wasBusy) for (const listener of [...listeners]) listener();
}

/** Offers that can wait stay away while a prompt of the start is open. Gives its end, of which the first call counts. */
export function beginStartupPrompt(): Off {
  let isOpen = true;
  count(1);
  return () => {
    if (isOpen) count(-1);
    isOpen = false;
  };
}

export const getStartupPromptsBusy = (): boolean => open > 0;

/** Tells when the first prompt opens and when the last one has ended. */
export function subscribeStartupPrompts(listener: () => void): Off {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
