import type { ProviderSyncBlockedReason } from '../../state/providerSync/ProviderSyncResult';

/** A request that the service has not carried out, in its own words. */
export class CloudRefusal extends Error {
  override readonly name = 'CloudRefusal';

  constructor(
    readonly status: number,
    /** One word, or none. */
    readonly reason: string,
    message: string,
  ) {
    super(`HTTP ${status}: ${message}`);
  }
}

// These come with the status of somebody who may not come in, and signing in again would change none of them.
const KNOWN: [RegExp, ProviderSyncBlockedReason][] = [
  [/rate ?limit ?exceeded/i, 'network'],
  [/storage ?quota/i, 'quotaBlocked'],
  [/accessNotConfigured|not been used in project/, 'serviceNotEnabled'],
];

/** What keeps the service from a request that the person's account has nothing to do with. */
export function knownRefusal(error: unknown): ProviderSyncBlockedReason | undefined {
  if (!(error instanceof CloudRefusal)) return undefined;
  const words = `${error.reason} ${error.message}`;
  return KNOWN.find(([pattern]) => pattern.test(words))?.[1];
}
