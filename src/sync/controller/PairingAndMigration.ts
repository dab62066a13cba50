import {
  blocked,
  type ProviderSyncBlocked,
  type ProviderSyncBlockedReason,
  type ProviderSyncResult,
} from '../../state/providerSync/ProviderSyncResult';
import type { GoogleDrivePairing } from '../cloud/ProviderSyncRuntime';
import { isFiniteNumber, isText } from '../formats/jsonChecks';
import {
  type ProviderSyncOuterBackup,
  readProviderSyncOuterBackup,
  verifyProviderSyncPairingSource,
} from '../operations/inspectOuterBackup';
import {
  migrateHistoricalProviderSyncBackup,
  selectProviderSyncMigrationCandidate,
} from '../operations/migrateHistoricalProviderSyncBackup';
import type { ProviderSyncCloudReadResult } from '../operations/ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import { rotateProviderSyncVault } from '../operations/rotateProviderSyncVault';
import {
  resolveProviderSyncConflictUsingRemote,
  runProviderSyncOnce,
} from '../operations/runProviderSyncOnce';
import { reasonOfDeletion } from '../status/providerSyncStatus';
import { type ApplySnapshot, completePairing } from './completePairing';
import type { SyncMode } from './SyncMode';

interface Services {
  pairing: GoogleDrivePairing | undefined;
  mode: SyncMode;
  createContext(ended: AbortSignal): Promise<ProviderSyncOperationContext>;
  applySnapshot: ApplySnapshot;
}

/** An approval that waits to be taken over. */
type ReceivedVault = Extract<Awaited<ReturnType<GoogleDrivePairing['complete']>>, { status: 'success' }>;

export function providerSyncPairingFailureResult(error: unknown): ProviderSyncBlocked {
  const { reason, retryAfterSeconds } = Object(error) as { reason?: unknown; retryAfterSeconds?: unknown };
  const hasWait = isFiniteNumber(retryAfterSeconds) && retryAfterSeconds > 0;
  return {
    ...blocked(isText(reason) ? (reason as ProviderSyncBlockedReason) : 'pairingFailed'),
    ...(hasWait && { retryAfterSeconds: Math.ceil(retryAfterSeconds) }),
  };
}

/** The actions of several operations each: whichever of them fails, this device is left consistent. */
export class PairingAndMigration {
  readonly #services: Services;
  /** Of the backup that the code on the screen is for. */
  #vaultId: string | undefined;
  /** A code that its backup has left behind, until there is a new one. */
  #uselessSession: string | undefined;

  constructor(services: Services) {
    this.#services = services;
  }

  async migrate(ended: AbortSignal): Promise<ProviderSyncResult> {
    const { mode, createContext } = this.#services;
    const context = await createContext(ended);
    const candidate = await selectProviderSyncMigrationCandidate(context);
    const migrated = await migrateCandidate(context, candidate);
    const result = migrated.status === 'migrated' ? await finishProviderSyncMigration(context) : migrated;
    if (result.status !== 'migrated') return mode.applyProviderSyncRecoveryFailure(result);
    await mode.succeed();
    return result;
  }

  /** On the device that lacks the key: gives the code to show. */
  async begin(ended: AbortSignal): Promise<ProviderSyncResult> {
    const { pairing, mode, createContext } = this.#services;
    if (!pairing) return blocked('unavailable');
    const backup = await readProviderSyncOuterBackup(await createContext(ended));
    if (backup.status === 'empty') return { status: 'remoteEmpty' };
    const obstacle = obstacleTo(backup);
    if (obstacle) return mode.applyResult(obstacle, { records: false });
    if (backup.status !== 'encrypted' || backup.format !== 'final-v5') return blocked('migrationAvailable');
    try {
      const { sessionId, code, expiresAt } = await pairing.begin(backup.remoteIdentity, ended);
      this.#vaultId = backup.vaultId;
      return { status: 'pairingCode', sessionId, code, expiresAt };
    } catch (error) {
      return providerSyncPairingFailureResult(error);
    }
  }

  /** On the device that has the key. */
  async approve(code: string, ended: AbortSignal): Promise<ProviderSyncResult> {
    const { pairing, mode, createContext } = this.#services;
    if (!pairing) return blocked('unavailable');
    const source = await verifyProviderSyncPairingSource(await createContext(ended));
    if (source.status === 'blocked') return mode.applyResult(source, { records: false });
    const { vaultId, key: vaultKey } = source.vault;
    try {
      const approval = await pairing.approve(code, { vaultId, vaultKey }, source.remoteIdentity, ended);
      return { status: 'pairingApproved', sessionId: approval.sessionId, expiresAt: approval.expiresAt };
    } catch (error) {
      return providerSyncPairingFailureResult(error);
    }
  }

  /** Asks whether the other device has approved; gives what it has sent, a new code, or the result to tell. */
  async poll(sessionId: string, ended: AbortSignal): Promise<ReceivedVault | ProviderSyncResult> {
    const { pairing, mode, createContext } = this.#services;
    if (!pairing) return blocked('unavailable');
    if (sessionId === this.#uselessSession) return this.#beginAnew(ended);
    const backup = await readProviderSyncOuterBackup(await createContext(ended));
    if (backup.status === 'blocked') return mode.applyResult(backup, { records: false });
    if (backup.status !== 'encrypted' || backup.state !== 'active') {
      const reason = backup.status === 'legacy' ? 'migrationAvailable' : 'differentBackup';
      return mode.applyResult(blocked(reason), { records: false });
    }
    if (backup.format !== 'final-v5') return blocked('migrationAvailable');
    try {
      const answer = await pairing.complete(sessionId, backup.remoteIdentity, ended);
      if (ended.aborted) return blocked('staleOperation');
      return answer.status === 'success'
        ? answer
        : { status: 'pairingPending', sessionId: answer.sessionId, expiresAt: answer.expiresAt };
    } catch (error) {
      const failure = providerSyncPairingFailureResult(error);
      // The other device has something to upload as soon as it is picked up for the code.
      const hasOnlyChanged = failure.reason === 'differentBackup' && backup.vaultId === this.#vaultId;
      if (!hasOnlyChanged) return failure;
      this.#uselessSession = sessionId;
      return this.#beginAnew(ended);
    }
  }

  async #beginAnew(ended: AbortSignal): Promise<ProviderSyncResult> {
    const result = await this.begin(ended);
    if (result.status !== 'pairingCode' || !ended.aborted) return result;
    await this.#services.pairing?.cancel(result.sessionId, ended);
    return blocked('staleOperation');
  }

  async complete(received: ReceivedVault, ended: AbortSignal): Promise<ProviderSyncResult> {
    const { pairing, mode, createContext, applySnapshot } = this.#services;
    const result = await completePairing(await createContext(ended), received, applySnapshot);
    if (result.status === 'pairingSuccessful') {
      await mode.succeed();
      await pairing?.cleanup(received.sessionId, ended).catch(() => {});
      return result;
    }
    const reason = result.status === 'blocked' && result.reason;
    if (reason === 'staleOperation') return result;
    if (reason === 'differentBackup') {
      // It may only have changed since the key was found.
      const answer = await this.poll(received.sessionId, ended);
      if (answer.status !== 'success') return answer;
    }
    return mode.applyProviderSyncRecoveryFailure(result);
  }
}

async function migrateCandidate(
  context: ProviderSyncOperationContext,
  candidate: ProviderSyncCloudReadResult,
): Promise<ProviderSyncResult> {
  switch (candidate.status) {
    case 'blocked':
      return blocked(candidate.reason);
    case 'legacy':
      return runProviderSyncOnce({
        ...context,
        mode: 'restore',
        allowInitialUpload: false,
        allowLegacyMigration: true,
        initialRead: candidate,
      });
    case 'historical':
      return migrateHistoricalProviderSyncBackup({ ...context, initialRead: candidate });
    case 'empty':
      return blocked('unavailable');
    case 'success':
      return blocked(
        candidate.envelope.state === 'active'
          ? 'migrationAvailable'
          : reasonOfDeletion(candidate.deletionKind),
      );
  }
}

async function finishProviderSyncMigration(
  context: ProviderSyncOperationContext,
): Promise<ProviderSyncResult> {
  // Whoever could read the older backup has its key. What it holds has not been taken over here: this device joins it.
  const rotated = await rotateProviderSyncVault({
    ...context,
    getAnchor: async () => null,
    setAnchor: (anchor) => context.setAnchor({ ...anchor, isUnproven: true }),
  });
  if (rotated.status !== 'rotated') return rotated;
  const downloaded = await resolveProviderSyncConflictUsingRemote(context);
  return downloaded.status === 'downloaded' ? { ...downloaded, status: 'migrated' } : downloaded;
}

function obstacleTo(
  backup: Exclude<ProviderSyncOuterBackup, { status: 'empty' }>,
): ProviderSyncBlocked | null {
  if (backup.status === 'blocked') return backup;
  if (backup.status !== 'encrypted') return blocked('migrationAvailable');
  return backup.state === 'deleted' ? blocked(reasonOfDeletion(backup.deletionKind)) : null;
}
