/*
 * Condenses the sync state into one short line. A reason for attention wins and is added to the
 * word for paused; otherwise the automatic setting decides.
 */
import type { ProviderSyncState } from '../../../state/providerSync/ProviderSyncState';
import { providerSyncAttentionReasonForState } from '../../status/providerSyncStatus';
import type { ProviderSyncTranslator } from './createProviderSyncTranslator';

/** Whether devices are kept alike, and what is to be done when they are not. */
export function providerSyncSummary(
  translate: ProviderSyncTranslator,
  { status, automaticSyncEnabled }: ProviderSyncState,
): string {
  const reason = providerSyncAttentionReasonForState(status);
  const paused = translate('providerSync.status.paused');
  if (reason) return `${paused} · ${translate(`providerSync.attentionShort.${reason}`)}`;
  // Paused even without a reason, and whatever the automatic setting says.
  if (status.kind === 'pendingCommit') return paused;
  return translate(automaticSyncEnabled ? 'providerSync.status.enabled' : 'providerSync.status.off');
}
