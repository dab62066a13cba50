/** The key does not belong to the backup, or somebody altered it. */
export class ProviderSyncAuthenticationError extends Error {
  override readonly name = 'ProviderSyncAuthenticationError';

  constructor(options?: ErrorOptions) {
    super('Provider sync authentication failed', options);
  }
}

/** The key is right, but what it opens is no valid content. */
export class ProviderSyncPayloadValidationError extends Error {
  override readonly name = 'ProviderSyncPayloadValidationError';

  constructor(message = 'Provider sync payload validation failed', options?: ErrorOptions) {
    super(message, options);
  }
}

/** Some of what can fail here has plain errors, with the word in their message. */
export function isAuthenticationFailure(error: unknown): boolean {
  return (
    error instanceof ProviderSyncAuthenticationError ||
    (error instanceof Error && error.message.toLowerCase().includes('authentication'))
  );
}
