import { logger } from '../../core/logging/logger';

/** Actions, results, reasons, counts and sizes; never a key, an address or what a provider has. */
type EventDetails = Record<string, string | number>;

export function logProviderSyncEvent(details: EventDetails): void {
  logger.info('[provider-sync]', details);
}

export function logProviderSyncFailure(action: string, platformCloud: string, reason: string): void {
  logProviderSyncEvent({ action, platformCloud, result: 'failed', reason });
}

export function logProviderSyncValidationWarning(collection: string, droppedCount: number): void {
  if (droppedCount > 0) logger.info('[provider-sync-validation]', { collection, droppedCount });
}

/** Only the kind of an error: its message may name an address. */
export function errorCategory(error: unknown): string {
  return error instanceof Error ? error.name : 'unknown';
}
