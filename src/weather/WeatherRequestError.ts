/**
 * Carries the kind of a weather failure as a code, which doubles as the message, and recognises
 * aborts.
 */
export type WeatherErrorCode = 'aborted' | 'unavailable' | 'invalid-location' | 'invalid-query' | 'throttled';

export class WeatherRequestError extends Error {
  override readonly name = 'WeatherRequestError';

  constructor(readonly code: WeatherErrorCode) {
    super(code);
  }
}

export const isAborted = (error: unknown): boolean =>
  error instanceof WeatherRequestError && error.code === 'aborted';
