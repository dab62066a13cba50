/*
 * Picks the one text that explains why sync has stopped. A pending commit is looked at first, then
 * a conflict over logins, then the reason of an error or of the status.
 */
import type { ProviderSyncStatus } from '../../../state/providerSync/ProviderSyncState';
import { providerSyncAttentionReasonForState } from '../../status/providerSyncStatus';
import type { ProviderSyncTranslator } from './createProviderSyncTranslator';

/** Those whose login is all that people have to decide. */
export const askedProvidersOf = (status: ProviderSyncStatus): string | undefined =>
  status.kind === 'conflict' ? status.askedProviders?.join(', ') : undefined;

/** What keeps provider sync from going on by itself, or null. */
export function providerSyncIssueText(
  translate: ProviderSyncTranslator,
  status: ProviderSyncStatus,
): string | null {
  if (status.kind === 'pendingCommit') {
    const { operation, phase } = status.pending;
    // Only a reset in this phase may say that the old backup is gone; the same reset at
    // activeConfirmed gets the general text.
    const hasDiscarded = operation === 'reset' && phase === 'markerConfirmed';
    return translate(hasDiscarded ? 'providerSync.reset.pending' : 'providerSync.pendingCommit');
  }
  const provider = askedProvidersOf(status);
  if (provider) return translate('providerSync.conflict.login', { provider });
  const hasFailed = status.kind === 'temporaryError' || status.kind === 'unreadable';
  // These two kinds carry their own reason. Without a reason the result is null.
  const reason = hasFailed ? status.reason : providerSyncAttentionReasonForState(status);
  return reason && translate(`providerSync.blocked.${reason}`);
}
