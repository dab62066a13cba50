/*
 * Turns the result of an operation into a message for people. Blocked results go to their own
 * function, because their text depends on the reason and perhaps on a waiting time; the rest are
 * looked up in a table.
 */
import type { TranslationKey } from '../../../core/i18n/resources';
import type { ProviderSyncBlocked, ProviderSyncResult } from '../../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncTranslator } from './createProviderSyncTranslator';

/**
 * Partial on purpose of silence: a status without an entry, such as temporaryError, gives null.
 */
const MESSAGES: Partial<Record<ProviderSyncResult['status'], TranslationKey>> = {
  uploaded: 'providerSync.result.uploaded',
  downloaded: 'providerSync.result.downloaded',
  upToDate: 'providerSync.result.upToDate',
  migrated: 'providerSync.result.migrated',
  rotated: 'providerSync.result.rotated',
  deleted: 'providerSync.result.deleted',
  created: 'providerSync.result.created',
  recoveryVerified: 'providerSync.result.recoveryVerified',
  pairingCode: 'providerSync.pairing.codeReady',
  pairingApproved: 'providerSync.pairing.approved',
  pairingPending: 'providerSync.pairing.pending',
  pairingSuccessful: 'providerSync.pairing.success',
  legacyRestored: 'providerSync.result.legacyRestored',
  remoteEmpty: 'providerSync.result.remoteEmpty',
};

/** Null for a result that says nothing to people. */
export function providerSyncResultMessage(
  translate: ProviderSyncTranslator,
  result: ProviderSyncResult,
): string | null {
  if (result.status === 'blocked') return blockedMessage(translate, result);
  const key = MESSAGES[result.status];
  return key ? translate(key) : null;
}

function blockedMessage(translate: ProviderSyncTranslator, blocked: ProviderSyncBlocked): string {
  const { reason, retryAfterSeconds } = blocked;
  if (reason === 'tooManyAttempts' && retryAfterSeconds !== undefined) {
    // Rounded up so that nobody is told to return too early, and never below 1: 0.2 gives 1, and
    // 59.1 gives 60.
    const count = Math.max(1, Math.ceil(retryAfterSeconds));
    return translate('providerSync.blocked.tooManyAttemptsRetry', { count });
  }
  // Stands in for a reason that has no text of its own, so that no bare key is shown.
  const defaultValue = translate('providerSync.blocked.unavailable');
  return translate(`providerSync.blocked.${reason}`, { defaultValue });
}
