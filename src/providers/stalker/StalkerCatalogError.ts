/** The portal's lists contradict themselves, or nobody waits for them any more. */
export class StalkerCatalogError extends Error {
  override readonly name = 'StalkerCatalogError';

  constructor(
    readonly code: 'invalid-pagination' | 'missing-media-id' | 'request-budget' | 'cancelled',
    message: string,
  ) {
    super(message);
  }
}
