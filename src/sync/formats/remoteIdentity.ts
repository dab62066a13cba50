import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { FIRST_DRAFT_MEMBERS, type HistoricalProviderSyncEnvelope } from './historicalEnvelope';
import { isText, pick } from './jsonChecks';
import { ENVELOPE_MEMBERS, type ProviderSyncEnvelope } from './ProviderSyncEnvelope';

/** Names one exact backup, alike on every device. */
export function getProviderSyncV5RemoteIdentity(
  envelope: ProviderSyncEnvelope,
  crypto: ProviderSyncCrypto,
): Promise<string> {
  return crypto.digest(JSON.stringify({ format: 'final-v5', envelope: pick(envelope, ENVELOPE_MEMBERS) }));
}

export function getHistoricalProviderSyncRemoteIdentity(
  { variant, envelope }: HistoricalProviderSyncEnvelope,
  crypto: ProviderSyncCrypto,
): Promise<string> {
  const members =
    variant === 'draft-v4-a' ? pick(envelope, FIRST_DRAFT_MEMBERS) : pick(envelope, ENVELOPE_MEMBERS);
  return crypto.digest(JSON.stringify({ format: variant, envelope: members }));
}

/** Names one exact answer of the cloud: another one, and the person no longer decides on what they saw. */
export function getProviderSyncRemoteObservationId(
  read: object,
  crypto: ProviderSyncCrypto,
): Promise<string> {
  // Its authentication tag names a text of megabytes as well: to write it once more holds up the page.
  const shorten = (name: string, value: unknown) =>
    name === 'ciphertext' && isText(value) ? value.length : value;
  return crypto.digest(JSON.stringify(read, shorten));
}
