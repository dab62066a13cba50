/*
 * Derives from the status, the running operation and a few facts about the device which actions
 * may be started now. It is a pure function: each flag combines a common precondition with the
 * status kinds that suit the action.
 */
import type { ProviderSyncState } from '../../state/providerSync/ProviderSyncState';

export interface ProviderSyncActionAvailability {
  check: boolean;
  create: boolean;
  delete: boolean;
  manageAutomatic: boolean;
  migrate: boolean;
  pairAnotherDevice: boolean;
  pairThisDevice: boolean;
  reset: boolean;
  resume: boolean;
  rotate: boolean;
  syncNow: boolean;
  useLocal: boolean;
  useRemote: boolean;
}

/**
 * Kinds with no readable answer from the cloud, with nothing there to delete, or with an operation
 * still to be resumed. The kind deleted is absent because it depends on the deletionKind.
 */
const NOT_DELETABLE = new Set(['loading', 'accountUnavailable', 'temporaryError', 'empty', 'pendingCommit']);

/** What the person can do in this state of things. */
export function getAppleProviderSyncActionAvailability({
  state: { status, automaticSyncEnabled, operationInProgress },
  accountConnected,
  localStateHydrated,
  pairingAvailable,
  resetAvailable,
}: {
  state: ProviderSyncState;
  accountConnected: boolean;
  localStateHydrated: boolean;
  pairingAvailable: boolean;
  resetAvailable: boolean;
}): ProviderSyncActionAvailability {
  const { kind } = status;
  const isIdle = operationInProgress === null;
  // Common to all actions but check, which works before the local state is hydrated.
  const isAble = accountConnected && localStateHydrated && isIdle;
  // An unverified deletion can still be deleted but not built upon; with any other deletion it is
  // the reverse.
  const isUnverifiedDeletion = kind === 'deleted' && status.deletionKind === 'unverifiedDeletion';
  return {
    check: accountConnected && isIdle,
    create: isAble && (kind === 'empty' || (kind === 'deleted' && !isUnverifiedDeletion)),
    delete: isAble && !NOT_DELETABLE.has(kind) && (kind !== 'deleted' || isUnverifiedDeletion),
    manageAutomatic: isAble && (kind === 'ready' || kind === 'remoteChanged'),
    migrate: isAble && kind === 'legacy',
    pairAnotherDevice: isAble && pairingAvailable && kind === 'ready',
    pairThisDevice: isAble && pairingAvailable && kind === 'needsPairing',
    reset: isAble && resetAvailable && kind !== 'pendingCommit',
    resume: isAble && kind === 'pendingCommit',
    rotate: isAble && kind === 'ready',
    syncNow: isAble && kind === 'ready' && automaticSyncEnabled,
    useLocal: isAble && kind === 'conflict',
    useRemote: isAble && (kind === 'conflict' || kind === 'remoteChanged'),
  };
}
