let lastClosing: Promise<unknown> = Promise.resolve();

/** Many accounts allow one connection: the next source is opened when the last one has gone. */
export const lastHasClosed = (): Promise<unknown> => lastClosing;

/** Whoever opens a source next waits for this. */
export function closeInTurn(closing: Promise<unknown>): void {
  lastClosing = Promise.allSettled([lastClosing, closing]);
}
