import { jsonPieces } from '../../core/storage/jsonPieces';
import { eachInTurns } from '../../core/timing/eachInTurns';
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { blocked, type ProviderSyncBlocked } from '../../state/providerSync/ProviderSyncResult';
import { ENVELOPE_MEMBERS, type ProviderSyncEnvelope } from '../formats/ProviderSyncEnvelope';
import type { ProviderSyncSnapshot } from '../formats/ProviderSyncSource';
import {
  decryptProviderSyncEnvelope,
  verifyProviderSyncDeletionEnvelope,
} from '../formats/providerSyncEncryption';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';
import { ProviderSyncCloudWriteError, type ProviderSyncCloudWriteResult } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';

/** The reason of a write that did not come about. Clouds without reasons of their own are read by their words. */
export function writeFailure(error: unknown): ProviderSyncBlocked {
  if (error instanceof ProviderSyncCloudWriteError) return blocked(error.reason);
  const message = error instanceof Error ? error.message.toLowerCase() : '';
  const tells = (...words: string[]) => words.some((word) => message.includes(word));
  if (tells('revision changed')) return blocked('conflict');
  if (tells('too large')) return blocked('payloadTooLarge');
  if (tells('not connected', 'invalid_grant', 'unauthorized', 'account is unavailable')) {
    return blocked('accountUnavailable');
  }
  return blocked('network');
}

/** The same for a reset or what goes on after an interruption: there, words tell nothing. */
export function resetWriteFailure(error: unknown): ProviderSyncBlocked {
  return blocked(error instanceof ProviderSyncCloudWriteError ? error.reason : 'network');
}

const isAsSent = (written: ProviderSyncCloudWriteResult | undefined, sent: ProviderSyncEnvelope) =>
  ENVELOPE_MEMBERS.every((name) => written?.envelope?.[name] === sent[name]);

/** Compares the JSON of two snapshots, also the order of its members. As two texts it would fill the memory. */
async function areWrittenAlike(one: ProviderSyncSnapshot, other: ProviderSyncSnapshot): Promise<boolean> {
  const expected = jsonPieces(other);
  let isAlike = true;
  const compare = (piece: string) => {
    isAlike &&= piece === expected.next().value;
  };
  await eachInTurns(jsonPieces(one), compare, 1);
  return isAlike && expected.next().done === true;
}

/** What the cloud holds now is what was sent, and the key opens it to exactly the snapshot that went in. */
export async function validatesConfirmedActiveWrite(
  written: ProviderSyncCloudWriteResult,
  sent: ProviderSyncEnvelope,
  snapshot: ProviderSyncSnapshot,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<boolean> {
  try {
    if (!isAsSent(written, sent)) return false;
    const opened = await decryptProviderSyncEnvelope(written.envelope, key, crypto);
    return await areWrittenAlike(opened, snapshot);
  } catch {
    return false;
  }
}

export async function validatesConfirmedDeletionWrite(
  written: ProviderSyncCloudWriteResult,
  sent: ProviderSyncEnvelope,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<boolean> {
  try {
    return (
      isAsSent(written, sent) && !!(await verifyProviderSyncDeletionEnvelope(written.envelope, key, crypto))
    );
  } catch {
    return false;
  }
}

/** After the cloud has it: a staged key becomes the active one, then the anchor moves. False when either fails. */
export async function commitConfirmedProviderSyncWriteLocally({
  vaultStore,
  stagedVault,
  anchor,
  setAnchor,
}: Pick<ProviderSyncOperationContext, 'vaultStore' | 'setAnchor'> & {
  stagedVault?: ProviderSyncVault;
  anchor?: ProviderSyncAnchor;
}): Promise<boolean> {
  try {
    if (stagedVault) await vaultStore.activate(stagedVault.vaultId, stagedVault.key);
    if (anchor) await setAnchor(anchor);
    return true;
  } catch {
    return false;
  }
}
