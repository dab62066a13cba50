import { expect, test } from 'vitest';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncStatus } from '../../state/providerSync/ProviderSyncState';
import {
  compatibilityModeForAuthoritativeState,
  DISABLED,
  decideProviderSyncStart,
  ENABLED,
  pausedFor,
  providerSyncModeAfterResult,
  READY_TO_CREATE,
} from './syncModeRules';

const ready = {
  profiles: true,
  currentProvider: true,
  collections: true,
  customization: true,
  providerSettings: true,
  syncMetadata: true,
};

test('sync begins once all is read here; only a person is told that it is not', () => {
  expect(decideProviderSyncStart('startup', ready)).toBe('run');
  for (const name of Object.keys(ready)) {
    const flags = { ...ready, [name]: false };
    expect(decideProviderSyncStart('foreground', flags)).toBe('skip');
    expect(decideProviderSyncStart('manual', flags)).toBe('localStateNotReady');
  }
});

const remote = { remoteRevision: 2, remoteMutationId: 'change-2' };
const deleted = { kind: 'deleted', deletionKind: 'unverifiedDeletion', ...remote } as const;

test.each<[ProviderSyncStatus, mode: object]>([
  [{ kind: 'ready', revision: 2, remoteMutationId: 'change-2' }, ENABLED],
  [{ kind: 'loading' }, ENABLED],
  [{ kind: 'temporaryError', reason: 'network' }, ENABLED],
  [{ kind: 'temporaryError', reason: 'icloudSettling' }, pausedFor('icloudSettling')],
  [{ kind: 'unreadable', reason: 'localCommit', stagedKeyPresent: false }, ENABLED],
  [{ kind: 'unreadable', reason: 'corruptPayload', stagedKeyPresent: false }, pausedFor('corruptPayload')],
  [{ kind: 'needsPairing', reason: 'missingPairing', ...remote }, pausedFor('missingPairing')],
  [{ kind: 'legacy', format: 'legacy' }, pausedFor('migrationAvailable')],
  [{ kind: 'pendingCommit', pending: {} as never }, pausedFor('recoveryVerificationFailed')],
  [{ kind: 'empty' }, READY_TO_CREATE],
  [deleted, READY_TO_CREATE],
])('the status $kind decides for somebody who wants sync, and hardly for others', (status, mode) => {
  expect(compatibilityModeForAuthoritativeState(status, true)).toEqual(mode);
  expect(compatibilityModeForAuthoritativeState(status, false)).toEqual(
    mode === READY_TO_CREATE ? READY_TO_CREATE : DISABLED,
  );
});

test.each<[string, ProviderSyncResult, object | undefined, mode: object]>([
  ['a failure that passes', blocked('network'), undefined, ENABLED],
  ['one that another action has ended', blocked('staleOperation'), undefined, ENABLED],
  ['an account that settles', blocked('icloudSettling'), undefined, ENABLED],
  ['a conflict', blocked('conflict'), undefined, pausedFor('conflict')],
  ['a second refused login', blocked('authenticationFailed'), { authenticationFailureCount: 2 }, ENABLED],
  [
    'a third refused login',
    blocked('authenticationFailed'),
    { authenticationFailureCount: 3 },
    pausedFor('authenticationFailed'),
  ],
])('after %s', (_, result, options, mode) => {
  expect(providerSyncModeAfterResult(ENABLED, result, options ?? {})).toEqual(mode);
});

test('a success turns sync on again only where it is meant to', () => {
  const paused = pausedFor('conflict');
  const uploaded = { status: 'uploaded', revision: 2 } as const;
  expect(providerSyncModeAfterResult(paused, uploaded, {})).toBe(paused);
  expect(providerSyncModeAfterResult(paused, uploaded, { resumeOnSuccess: true })).toBe(ENABLED);
});
