/**
 * Signals an expired link; the check goes by the name, not by this class.
 */
export class LinkvaneExpiredError extends Error {
  override readonly name = 'LinkvaneExpiredError';

  constructor() {
    super('Linkvane expired');
  }
}

export function isLinkvaneExpiredError(value: unknown): value is Error {
  return value instanceof Error && value.name === 'LinkvaneExpiredError';
}
