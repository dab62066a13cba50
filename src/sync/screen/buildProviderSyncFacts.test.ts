import { expect, test } from 'vitest';
import { SYNC_STATUS } from '../../../tests/stage/ScriptedProviderSync';
import type { ProviderSyncActionKind, ProviderSyncStatus } from '../../state/providerSync/ProviderSyncState';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { buildProviderSyncFacts } from './buildProviderSyncFacts';
import { buildProviderSyncFocusOrder } from './focus/buildProviderSyncFocusOrder';

const runtime = { adapter: {}, pairing: {}, authorize() {} } as unknown as ProviderSyncRuntime;
const NOTHING_TYPED = {
  pairingSessionActive: false,
  pairingInputVisible: false,
  pairingInputComplete: false,
  advancedOpen: true,
};

const deleted = (deletionKind: 'authenticatedDeletion' | 'unverifiedDeletion'): ProviderSyncStatus => ({
  kind: 'deleted',
  deletionKind,
  remoteRevision: 4,
  remoteMutationId: 'm',
});

/** In the order of the screen, without the way back. */
test.each<[string, ProviderSyncStatus, 'off' | 'paused' | 'enabled', string]>([
  ['not known yet', SYNC_STATUS.loading, 'enabled', 'connect'],
  ['signed out', SYNC_STATUS.signedOut, 'paused', 'connect'],
  ['no backup', SYNC_STATUS.empty, 'off', 'check create'],
  [
    'alike',
    SYNC_STATUS.ready,
    'enabled',
    'sync check pair-another-device automatic-sync advanced rotate delete',
  ],
  [
    'newer in the cloud',
    SYNC_STATUS.remoteChanged,
    'enabled',
    'check restore automatic-sync advanced delete',
  ],
  [
    'changed on both sides',
    SYNC_STATUS.conflict,
    'paused',
    'check use-remote replace-remote advanced delete',
  ],
  ['not paired', SYNC_STATUS.needsPairing, 'paused', 'check pair-this-device advanced delete'],
  ['an older backup', SYNC_STATUS.legacy, 'paused', 'check migrate advanced delete'],
  ['unfinished', SYNC_STATUS.pending, 'paused', 'check advanced resume'],
  ['deleted', deleted('authenticatedDeletion'), 'off', 'check create'],
  ['deleted, perhaps', deleted('unverifiedDeletion'), 'off', 'check advanced delete'],
])('%s: what is told and offered with automatic sync on', (_name, status, automatic, offered) => {
  const state = { status, automaticSyncEnabled: true, operationInProgress: null, lastAction: null };
  const { automaticStatus, offers } = buildProviderSyncFacts(state, runtime);
  const [, ...order] = buildProviderSyncFocusOrder({ ...offers, ...NOTHING_TYPED, busy: false });
  expect([automaticStatus, order.join(' ')]).toEqual([automatic, offered]);
});

test('while something runs, nothing is offered but signing in and the choice between two versions', () => {
  const shownIn = (status: ProviderSyncStatus, operationInProgress: ProviderSyncActionKind) => {
    const state = { status, automaticSyncEnabled: true, operationInProgress, lastAction: null };
    const { offers } = buildProviderSyncFacts(state, runtime);
    return Object.keys(offers).filter((name) => offers[name as keyof typeof offers]);
  };
  expect(shownIn(SYNC_STATUS.ready, 'check')).toEqual(['pairingAvailable']);
  expect(shownIn(SYNC_STATUS.conflict, 'useLocal')).toEqual(['pairingAvailable', 'conflictVisible']);
  expect(shownIn(SYNC_STATUS.signedOut, 'check')).toEqual(['connectVisible', 'pairingAvailable']);
});
