import { logProviderSyncEvent, logProviderSyncFailure } from '../formats/syncLog';

const CLOUD = 'android';

export function logDriveSuccess(action: string, details: Record<string, number> = {}): void {
  logProviderSyncEvent({ action, platformCloud: CLOUD, result: 'success', ...details });
}

export function logDriveFailure(action: string, reason: string): void {
  logProviderSyncFailure(action, CLOUD, reason);
}
