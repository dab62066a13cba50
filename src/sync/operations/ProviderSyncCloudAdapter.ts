import type { ProviderSyncDeletionKind } from '../../state/providerSync/ProviderSyncPendingOperation';
import type { ProviderSyncBlockedReason } from '../../state/providerSync/ProviderSyncResult';
import type { HistoricalProviderSyncEnvelope } from '../formats/historicalEnvelope';
import type { LegacyProviderSyncPayload } from '../formats/legacy/LegacyProviderSyncPayload';
import type { ProviderSyncLineage } from '../formats/lineage';
import type { ProviderSyncEnvelope } from '../formats/ProviderSyncEnvelope';

/** Ties a write to the state of the cloud that it builds on. Only the adapter understands it. */
export interface ProviderSyncWritePermit {
  readVersion: string;
}

/** Members stand in this order: the text of the whole answer is digested to recognise it. */
export type ProviderSyncCloudReadResult =
  | ProviderSyncCloudBackup
  | { status: 'empty'; writePermit: ProviderSyncWritePermit }
  | { status: 'blocked'; reason: ProviderSyncBlockedReason; writePermit?: ProviderSyncWritePermit }
  | { status: 'legacy'; legacy: LegacyProviderSyncPayload; writePermit: ProviderSyncWritePermit }
  | HistoricalProviderSyncBackup;

export interface ProviderSyncCloudBackup {
  status: 'success';
  envelope: ProviderSyncEnvelope;
  writePermit: ProviderSyncWritePermit;
  /** How a deletion came about, where the cloud knows it. */
  deletionKind?: ProviderSyncDeletionKind;
}

export interface HistoricalProviderSyncBackup {
  status: 'historical';
  historical: HistoricalProviderSyncEnvelope;
  writePermit: ProviderSyncWritePermit;
}

export interface ProviderSyncCloudWriteResult {
  envelope: ProviderSyncEnvelope;
  /** For the state of the cloud after the write. */
  writePermit: ProviderSyncWritePermit;
  deletionKind?: ProviderSyncDeletionKind;
}

/** The signals end the requests. */
export interface ProviderSyncCloudAdapter {
  read(signal?: AbortSignal): Promise<ProviderSyncCloudReadResult>;
  /** Resolves once the cloud holds exactly what was written; rejects when it has changed since the read. */
  write(
    envelope: ProviderSyncEnvelope,
    permit: ProviderSyncWritePermit,
    signal?: AbortSignal,
  ): Promise<ProviderSyncCloudWriteResult>;
  /** Every older backup that the cloud holds. */
  readMigrationCandidates?(): Promise<ProviderSyncCloudReadResult[]>;
  /** Puts a deletion marker of the kind "forcedDiscard" over what this device cannot read. */
  discardUnreadable?(
    permit: ProviderSyncWritePermit,
    marker: Pick<ProviderSyncLineage, 'mutationId' | 'sourceDeviceId' | 'createdAt'>,
  ): Promise<ProviderSyncCloudWriteResult>;
}

/** Says exactly why a write was blocked. Other errors are told apart by their words. */
export class ProviderSyncCloudWriteError extends Error {
  override readonly name = 'ProviderSyncCloudWriteError';

  constructor(
    readonly reason: ProviderSyncBlockedReason,
    message = `Provider sync cloud write blocked: ${reason}`,
  ) {
    super(message);
  }
}

export function cloudReadSuccess(
  envelope: ProviderSyncEnvelope,
  readVersion: string,
  deletionKind?: ProviderSyncDeletionKind,
): ProviderSyncCloudReadResult {
  return {
    status: 'success',
    envelope,
    writePermit: { readVersion },
    ...(deletionKind && { deletionKind }),
  };
}

export function cloudReadEmpty(readVersion: string): ProviderSyncCloudReadResult {
  return { status: 'empty', writePermit: { readVersion } };
}

export function cloudReadBlocked(
  reason: ProviderSyncBlockedReason,
  writePermit?: ProviderSyncWritePermit,
): ProviderSyncCloudReadResult {
  return { status: 'blocked', reason, ...(writePermit && { writePermit }) };
}

export function cloudReadLegacy(
  legacy: LegacyProviderSyncPayload,
  readVersion: string,
): ProviderSyncCloudReadResult {
  return { status: 'legacy', legacy, writePermit: { readVersion } };
}

export function cloudReadHistorical(
  historical: HistoricalProviderSyncEnvelope,
  readVersion: string,
): ProviderSyncCloudReadResult {
  return { status: 'historical', historical, writePermit: { readVersion } };
}
