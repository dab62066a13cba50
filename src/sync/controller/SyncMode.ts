import { createPublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import type { ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncStatus } from '../../state/providerSync/ProviderSyncState';
import {
  clearProviderSyncAnchor,
  getLastProviderSyncAt,
  hasProviderSyncConsent,
  setLastProviderSyncAt,
  setProviderSyncConsent,
} from '../local/providerSyncRecords';
import { isProviderSyncAttentionReason } from '../status/providerSyncStatus';
import {
  compatibilityModeForAuthoritativeState,
  DISABLED,
  ENABLED,
  type ProviderSyncModeState,
  pausedFor,
  providerSyncModeAfterResult,
  READY_TO_CREATE,
} from './syncModeRules';

const AGREEMENTS = new Set<ProviderSyncResult['status']>([
  'uploaded',
  'downloaded',
  'upToDate',
  'rotated',
  'created',
]);

/** Whether sync acts on its own, and when device and cloud last agreed. */
export class SyncMode {
  /** ISO 8601. */
  readonly lastProviderSyncAt = createPublishedValue<string | null>(null);
  #current: ProviderSyncModeState = DISABLED;
  #authenticationFailureCount = 0;

  get isEnabled(): boolean {
    return this.#current.mode === 'enabled';
  }

  /** Nothing but the way to the cloud is in question: nobody has anything to decide. */
  get goesOnByItself(): boolean {
    const { attentionReason } = this.#current;
    return this.isEnabled || attentionReason === 'icloudSettling' || attentionReason === 'accountUnavailable';
  }

  /** From what an earlier start has left. */
  async restore(shouldContinue: () => boolean): Promise<void> {
    const [lastSyncAt, hasConsent] = await Promise.all([getLastProviderSyncAt(), hasProviderSyncConsent()]);
    if (!shouldContinue()) return;
    this.#current = hasConsent ? ENABLED : DISABLED;
    this.lastProviderSyncAt.set(lastSyncAt);
  }

  /** The status decides until the next action; what the person wants stays stored as it is. */
  observe(status: ProviderSyncStatus, hasConsent: boolean): void {
    this.#current = compatibilityModeForAuthoritativeState(status, hasConsent);
  }

  /** Without storing it. */
  set(next: ProviderSyncModeState): void {
    this.#current = next;
  }

  async persist(next: ProviderSyncModeState): Promise<void> {
    this.#current = next;
    // A pause is no wish: it neither turns sync on for somebody who has it off, nor off for good.
    if (next.mode !== 'pausedNeedsAttention') await setProviderSyncConsent(next.mode === 'enabled');
  }

  async recordSuccess(): Promise<void> {
    const time = new Date(clock.now()).toISOString();
    await setLastProviderSyncAt(time);
    this.lastProviderSyncAt.set(time);
  }

  async succeed(): Promise<void> {
    await this.persist(ENABLED);
    await this.recordSuccess();
  }

  /** Nothing is left to sync with; a new backup can be created. */
  async endWithDeletion(): Promise<void> {
    await this.persist(READY_TO_CREATE);
    this.lastProviderSyncAt.set(null);
  }

  async applyResult(
    result: ProviderSyncResult,
    { resumeOnSuccess = false, records = true }: { resumeOnSuccess?: boolean; records?: boolean } = {},
  ): Promise<ProviderSyncResult> {
    const reason = result.status === 'blocked' ? result.reason : undefined;
    if (reason === undefined) this.#authenticationFailureCount = 0;
    else if (reason === 'authenticationFailed') this.#authenticationFailureCount += 1;

    let next = providerSyncModeAfterResult(this.#current, result, {
      authenticationFailureCount: this.#authenticationFailureCount,
      resumeOnSuccess,
    });
    if (isWithoutBackup(result)) {
      next = READY_TO_CREATE;
      await clearProviderSyncAnchor();
    } else if (reason === 'keyRotationRequired') next = pausedFor('migrationFailed');
    const { mode, attentionReason } = this.#current;
    if (next.mode !== mode || next.attentionReason !== attentionReason) await this.persist(next);
    if (records && AGREEMENTS.has(result.status)) await this.recordSuccess();
    return result;
  }

  /** After a migration or pairing that has not come to its end. */
  async applyProviderSyncRecoveryFailure(result: ProviderSyncResult): Promise<ProviderSyncResult> {
    const reason = result.status === 'blocked' ? result.reason : undefined;
    await this.persist(
      isWithoutBackup(result) && reason
        ? READY_TO_CREATE
        : pausedFor(isProviderSyncAttentionReason(reason) ? reason : 'migrationFailed'),
    );
    return result;
  }
}

function isWithoutBackup(result: ProviderSyncResult): boolean {
  return result.status === 'blocked'
    ? result.reason === 'cloudDeleted' || result.reason === 'forcedDiscard'
    : result.status === 'remoteEmpty';
}
