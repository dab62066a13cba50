/*
 * Checks which actions each kind of status offers, and that the reducer drops a last outcome which
 * the new status explains by itself. The first part turns the flags into a string of action names,
 * so that one table row shows everything a status allows. The second part sends two actions
 * through the reducer, in the order of a real run: first finished, then observed.
 */
import { expect, test } from 'vitest';
import { blocked } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncState, ProviderSyncStatus } from '../../state/providerSync/ProviderSyncState';
import { getAppleProviderSyncActionAvailability } from './getProviderSyncActionAvailability';
import { initialAppleProviderSyncState } from './providerSyncStatus';
import { reduceAppleProviderSyncState } from './reduceProviderSyncState';

const remote = { remoteRevision: 2, remoteMutationId: 'change-2' };
const conflict: ProviderSyncStatus = {
  kind: 'conflict',
  ...remote,
  localDigest: 'a',
  remoteDigest: 'b',
  anchorStatus: 'stale',
};

/**
 * Names come out in the key order of the returned object, which is alphabetical, so the expected
 * strings must keep that order too. Automatic sync is on, or syncNow could not appear;
 * resetAvailable is off, so no row lists reset.
 */
function offered(change: Partial<ProviderSyncState>, isConnected = true): string {
  const available = getAppleProviderSyncActionAvailability({
    state: { ...initialAppleProviderSyncState(), automaticSyncEnabled: true, ...change },
    accountConnected: isConnected,
    localStateHydrated: true,
    pairingAvailable: true,
    resetAvailable: false,
  });
  return Object.entries(available)
    .filter(([, isOffered]) => isOffered)
    .map(([name]) => name)
    .join(' ');
}

test.each<[ProviderSyncStatus, string]>([
  [{ kind: 'loading' }, 'check'],
  [{ kind: 'temporaryError', reason: 'network' }, 'check'],
  [{ kind: 'empty' }, 'check create'],
  [{ kind: 'deleted', deletionKind: 'authenticatedDeletion', ...remote }, 'check create'],
  [{ kind: 'deleted', deletionKind: 'unverifiedDeletion', ...remote }, 'check delete'],
  [{ kind: 'legacy', format: 'legacy' }, 'check delete migrate'],
  [{ kind: 'needsPairing', reason: 'missingPairing', ...remote }, 'check delete pairThisDevice'],
  [{ kind: 'unreadable', reason: 'corruptPayload', stagedKeyPresent: false }, 'check delete'],
  [{ kind: 'pendingCommit', pending: {} as never }, 'check resume'],
  [conflict, 'check delete useLocal useRemote'],
  [
    { kind: 'remoteChanged', revision: 2, remoteMutationId: 'change-2' },
    'check delete manageAutomatic useRemote',
  ],
  [
    { kind: 'ready', revision: 2, remoteMutationId: 'change-2' },
    'check delete manageAutomatic pairAnotherDevice rotate syncNow',
  ],
])('what $kind offers', (status, actions) => {
  expect(offered({ status })).toBe(actions);
  // A running operation withdraws every action, the check included, and so does an account that is
  // not connected.
  expect(offered({ status, operationInProgress: 'check' })).toBe('');
  expect(offered({ status }, false)).toBe('');
});

test('an outcome that the status tells is not told twice', () => {
  const after = (result: ReturnType<typeof blocked>, status: ProviderSyncStatus) => {
    const finished = reduceAppleProviderSyncState(initialAppleProviderSyncState(), {
      type: 'actionFinished',
      kind: 'sync',
      result,
    });
    return reduceAppleProviderSyncState(finished, { type: 'observed', status, automaticSyncEnabled: true });
  };
  expect(after(blocked('conflict'), conflict).lastAction).toBeNull();
  expect(after(blocked('network'), { kind: 'temporaryError', reason: 'network' }).lastAction).toBeNull();
  // The reasons differ here, 'network' against 'conflict', so the status does not explain the
  // failed sync and its outcome has to stay.
  expect(after(blocked('network'), conflict).lastAction).toEqual({
    kind: 'sync',
    result: blocked('network'),
  });
});
