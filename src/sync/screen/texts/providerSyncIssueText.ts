import type { ProviderSyncStatus } from '../../../state/providerSync/ProviderSyncState';
import { providerSyncAttentionReasonForState } from '../../status/providerSyncStatus';
import type { ProviderSyncTranslator } from './createProviderSyncTranslator';

/** What keeps provider sync from going on by itself, or null. */
export function providerSyncIssueText(
  translate: ProviderSyncTranslator,
  status: ProviderSyncStatus,
): string | null {
  if (status.kind === 'pendingCommit') {
    const { operation, phase } = status.pending;
    const hasDiscarded = operation === 'reset' && phase === 'markerConfirmed';
    return translate(hasDiscarded ? 'providerSync.reset.pending' : 'providerSync.pendingCommit');
  }
  const hasFailed = status.kind === 'temporaryError' || status.kind === 'unreadable';
  const reason = hasFailed ? status.reason : providerSyncAttentionReasonForState(status);
  return reason && translate(`providerSync.blocked.${reason}`);
}
