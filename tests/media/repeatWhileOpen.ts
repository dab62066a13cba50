import type { ServerResponse } from 'node:http';

/** Runs at once and again and again until the connection has closed. While its reader lags behind it waits. */
export function repeatWhileOpen(response: ServerResponse, everyMs: number, run: () => void): void {
  const timer = setInterval(() => {
    if (response.destroyed || response.writableEnded) clearInterval(timer);
    else if (!response.writableNeedDrain) run();
  }, everyMs);
  run();
}
