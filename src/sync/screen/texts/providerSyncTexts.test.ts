/*
 * Checks the three text functions against the real English translations: messages for results,
 * explanations for statuses, and the short summary. Each table pairs an input with the exact
 * sentence, so a changed translation fails here as well as a changed choice of key. All of them
 * share one translator that names Google Drive as the cloud.
 */
import { expect, test } from 'vitest';
import { SYNC_STATUS } from '../../../../tests/stage/ScriptedProviderSync';
import { translationService } from '../../../core/i18n/translationService';
import type { ProviderSyncResult } from '../../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncStatus } from '../../../state/providerSync/ProviderSyncState';
import { initialAppleProviderSyncState } from '../../status/providerSyncStatus';
import { createProviderSyncTranslator } from './createProviderSyncTranslator';
import { providerSyncIssueText } from './providerSyncIssueText';
import { providerSyncResultMessage } from './providerSyncResultMessage';
import { providerSyncSummary } from './providerSyncSummary';

const translate = createProviderSyncTranslator(translationService.t, 'Google Drive');
/**
 * The cast lets a case use a reason that the types do not know, as somethingNew does below.
 */
const refusal = (reason: string, retryAfterSeconds?: number) =>
  ({ status: 'blocked', reason, retryAfterSeconds }) as ProviderSyncResult;

// The waiting times cover rounding up and the singular: 0.2 becomes 1 second and 59.1 becomes 60
// seconds. Without a time the fixed text for the reason is used. An unknown reason falls back to
// the general sentence, and a temporary error gives no message.
test.each<[ProviderSyncResult, string | null]>([
  [{ status: 'uploaded', revision: 1 }, 'Provider settings were encrypted and saved in Google Drive.'],
  [refusal('tooManyAttempts', 0.2), 'Too many incorrect codes. Try again in 1 second.'],
  [refusal('tooManyAttempts', 59.1), 'Too many incorrect codes. Try again in 60 seconds.'],
  [refusal('tooManyAttempts'), 'Too many incorrect codes. Pairing is temporarily locked for 60 seconds.'],
  [refusal('pairingExpired'), 'The pairing code expired. Start a new pairing session.'],
  [refusal('somethingNew'), 'Google Drive synchronization is unavailable right now.'],
  [{ status: 'temporaryError', reason: 'unavailable' }, null],
])('the result %j', (result, message) => expect(providerSyncResultMessage(translate, result)).toBe(message));

/**
 * The outer pending is the sample status and the inner one its details, of which only the
 * operation and the phase are replaced.
 */
const reset = (phase: 'markerConfirmed' | 'activeConfirmed'): ProviderSyncStatus => ({
  kind: 'pendingCommit',
  pending: { ...SYNC_STATUS.pending.pending, operation: 'reset', phase },
});
const UNFINISHED = 'A confirmed synchronization operation still needs to finish safely on this device.';

// The two resets differ in phase alone, and only markerConfirmed may speak of a discarded backup.
// A ready or a deleted status has nothing to explain.
test.each<[ProviderSyncStatus, string | null]>([
  [SYNC_STATUS.ready, null],
  [reset('markerConfirmed'), 'The old backup was discarded. Creating the new backup can be resumed safely.'],
  [reset('activeConfirmed'), UNFINISHED],
  [
    SYNC_STATUS.conflict,
    'The login of a provider, or an order, was changed both here and on another device. Choose which one counts. Everything else from both is kept.',
  ],
  [
    SYNC_STATUS.offline,
    'Google Drive synchronization could not complete because of a temporary network or service error.',
  ],
  [
    { kind: 'unreadable', reason: 'localCommit', stagedKeyPresent: false },
    'The verified data could not be committed locally. Existing local data was preserved.',
  ],
  [
    { kind: 'deleted', deletionKind: 'authenticatedDeletion', remoteRevision: 1, remoteMutationId: 'm' },
    null,
  ],
])('the status %j', (status, text) => expect(providerSyncIssueText(translate, status)).toBe(text));

// Offline with automatic sync on still reads Enabled, since a passing error is no reason to call
// sync paused. A pending commit reads Paused with nothing after it.
test.each<[ProviderSyncStatus, boolean, string]>([
  [SYNC_STATUS.loading, false, 'Off'],
  [SYNC_STATUS.ready, true, 'Enabled'],
  [SYNC_STATUS.pending, false, 'Paused'],
  [SYNC_STATUS.conflict, true, 'Paused · Choose which change counts'],
  [SYNC_STATUS.signedOut, false, 'Paused · Google Drive account unavailable'],
  [SYNC_STATUS.offline, true, 'Enabled'],
])('the row in the settings: %j, automatic %s', (status, automaticSyncEnabled, summary) => {
  // The summary reads only these two fields; the rest of the state is the initial one.
  const state = { ...initialAppleProviderSyncState(), status, automaticSyncEnabled };
  expect(providerSyncSummary(translate, state)).toBe(summary);
});
