import type {
  ProviderSyncBlockedReason,
  ProviderSyncResult,
} from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncStatus } from '../../state/providerSync/ProviderSyncState';
import type { LocalReadinessFlags } from '../../state/startup/LocalReadiness';
import {
  isProviderSyncAttentionReason,
  type ProviderSyncAttentionReason,
  providerSyncAttentionReasonForState,
} from '../status/providerSyncStatus';

/** Only while enabled does sync act on its own. Paused, it waits for the person. */
export type ProviderSyncModeState =
  | { mode: 'disabled' | 'disabledReadyToCreate' | 'enabled'; attentionReason: null }
  | { mode: 'pausedNeedsAttention'; attentionReason: ProviderSyncAttentionReason };

export const DISABLED: ProviderSyncModeState = { mode: 'disabled', attentionReason: null };
export const READY_TO_CREATE: ProviderSyncModeState = {
  mode: 'disabledReadyToCreate',
  attentionReason: null,
};
export const ENABLED: ProviderSyncModeState = { mode: 'enabled', attentionReason: null };

export const pausedFor = (attentionReason: ProviderSyncAttentionReason): ProviderSyncModeState => ({
  mode: 'pausedNeedsAttention',
  attentionReason,
});

export type ProviderSyncStartTrigger = 'manual' | 'startup' | 'foreground';

/** Sync must not take what has not been read yet for deleted. */
export function isProviderSyncLocalReady(flags: LocalReadinessFlags): boolean {
  return Object.values(flags).every(Boolean);
}

export function decideProviderSyncStart(
  trigger: ProviderSyncStartTrigger,
  flags: LocalReadinessFlags,
): 'run' | 'skip' | 'localStateNotReady' {
  if (isProviderSyncLocalReady(flags)) return 'run';
  return trigger === 'manual' ? 'localStateNotReady' : 'skip';
}

export function compatibilityModeForAuthoritativeState(
  status: ProviderSyncStatus,
  automaticSyncConsent: boolean,
): ProviderSyncModeState {
  if (status.kind === 'empty' || status.kind === 'deleted') return READY_TO_CREATE;
  if (!automaticSyncConsent) return DISABLED;
  const attentionReason = providerSyncAttentionReasonForState(status);
  if (attentionReason) return pausedFor(attentionReason);
  return status.kind === 'pendingCommit' ? pausedFor('recoveryVerificationFailed') : ENABLED;
}

const MOST_AUTHENTICATION_FAILURES = 3;

export function providerSyncModeAfterResult(
  current: ProviderSyncModeState,
  result: ProviderSyncResult,
  {
    authenticationFailureCount = 0,
    resumeOnSuccess = false,
  }: { authenticationFailureCount?: number; resumeOnSuccess?: boolean },
): ProviderSyncModeState {
  if (result.status !== 'blocked') return resumeOnSuccess ? ENABLED : current;
  const { reason } = result;
  // One that settles is tried again, and a login may fail now and then.
  if (reason === 'icloudSettling' || !isProviderSyncAttentionReason(reason)) return current;
  const isPatient =
    reason === 'authenticationFailed' && authenticationFailureCount < MOST_AUTHENTICATION_FAILURES;
  return isPatient ? current : pausedFor(reason);
}

const PASSES = new Set<ProviderSyncBlockedReason>([
  'network',
  'unavailable',
  'icloudSettling',
  // Also for some minutes after it was switched on.
  'serviceNotEnabled',
]);

export const shouldRetryProviderSync = (reason: ProviderSyncBlockedReason): boolean => PASSES.has(reason);
