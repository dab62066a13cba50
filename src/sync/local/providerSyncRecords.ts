import { AsyncStorage, getJsonItem, setJsonItem } from '../../core/storage/asyncStorage';
import {
  PROVIDER_SYNC_ANCHOR_STORAGE_KEY as ANCHOR,
  PROVIDER_SYNC_CONSENT_STORAGE_KEY as CONSENT,
  PROVIDER_SYNC_DEVICE_ID_STORAGE_KEY as DEVICE_ID,
  PROVIDER_SYNC_LAST_SYNC_AT_STORAGE_KEY as LAST_SYNC,
  PROVIDER_SYNC_MODE_STORAGE_KEY as OLDER_MODE,
  PROVIDER_SYNC_RESET_RECORD_STORAGE_KEY as OLDER_RESET,
  PROVIDER_SYNC_OWN_FILE_STORAGE_KEY as OWN_FILE,
  PROVIDER_SYNC_PENDING_OPERATION_STORAGE_KEY as PENDING,
  PROVIDER_SYNC_REMOVED_AT_STORAGE_KEY as REMOVED_AT,
} from '../../core/storage/storageKeys';
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import type { ContentDigests } from '../formats/contentDigest';
import { isDateText, isRecord, isRevision, isText, type JsonRecord } from '../formats/jsonChecks';
import type { Thing } from '../formats/syncedThings';
import { providerSyncBytesToHex } from './providerSyncBytesToHex';
import { providerSyncVaultStore } from './providerSyncVaultStore';

/** The revision of the cloud that this device last agreed with, and what it held itself at that moment. */
export interface ProviderSyncAnchor extends ContentDigests {
  vaultId: string;
  revision: number;
  mutationId: string;
  /** When it was written, by the clock of that device. Earlier versions do not know it. */
  createdAt?: string;
  /** What it held when it agreed with an earlier one. Of two devices that write at the same moment, one is written over. */
  base?: ContentDigests;
  /** What an upload held that was cut off, and may have arrived or not. */
  sent?: Thing[];
  /** What earlier agreements held and this one does not, the latest last: by it is known what has been replaced since. */
  former?: Thing[];
  /** How far the cloud had got before it was set back to an earlier state, until it has got as far again. */
  backFrom?: number;
  /** A key was taken over whose backup has never been applied here: nothing has been agreed yet. */
  isUnproven?: true;
}

const OPERATIONS = ['create', 'delete', 'download', 'migration', 'reset', 'rotation', 'upload'];
const PHASES = ['prepared', 'markerConfirmed', 'activeConfirmed', 'deletionConfirmed', 'cleanupConfirmed'];

/** Some months of films and favourites; a removed provider can have had thousands. */
const MOST_FORMER_THINGS = 1_000;

const isCount = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0;
const isContent = (value: unknown) => isText(value) && value !== '';
const isAbsentOr = (value: unknown, check: (value: unknown) => boolean) =>
  value === undefined || check(value);

function isAnchor(value: unknown): value is ProviderSyncAnchor {
  return (
    isRecord(value) &&
    isText(value.vaultId) &&
    isRevision(value.revision) &&
    isText(value.mutationId) &&
    isText(value.contentDigest) &&
    isAbsentOr(value.providersDigest, isText) &&
    isAbsentOr(value.providerThings, Array.isArray) &&
    isAbsentOr(value.things, Array.isArray) &&
    isAbsentOr(value.sent, Array.isArray) &&
    isAbsentOr(value.former, Array.isArray) &&
    isAbsentOr(value.backFrom, isRevision) &&
    isAbsentOr(value.base, isRecord)
  );
}

function isPendingOperation(value: unknown): value is JsonRecord & ProviderSyncPendingOperation {
  return (
    isRecord(value) &&
    OPERATIONS.includes(value.operation as string) &&
    PHASES.includes(value.phase as string) &&
    isContent(value.vaultId) &&
    isContent(value.mutationId) &&
    isCount(value.revision) &&
    isDateText(value.startedAt) &&
    isAbsentOr(value.markerMutationId, isText) &&
    isAbsentOr(value.contentDigest, isText) &&
    isAbsentOr(value.providersDigest, isText) &&
    isAbsentOr(value.providerThings, Array.isArray) &&
    isAbsentOr(value.things, Array.isArray) &&
    isAbsentOr(value.addition, isText) &&
    isAbsentOr(value.parentMutationId, (id) => id === null || isText(id)) &&
    isAbsentOr(value.parentRevision, (revision) => revision === null || isCount(revision)) &&
    isAbsentOr(value.deletionKind, (kind) => kind === 'authenticatedDeletion' || kind === 'forcedDiscard')
  );
}

export async function getProviderSyncAnchor(): Promise<ProviderSyncAnchor | null> {
  const anchor = await getJsonItem<unknown>(ANCHOR);
  return isAnchor(anchor) ? anchor : null;
}

/** The anchor as it has to be stored after the one that is there. */
export async function withHistory(anchor: ProviderSyncAnchor): Promise<ProviderSyncAnchor> {
  const earlier = await getProviderSyncAnchor();
  if (earlier?.vaultId !== anchor.vaultId || earlier.isUnproven) return anchor;
  const latest = Math.max(earlier.revision, earlier.backFrom ?? 0);
  const next = {
    ...anchor,
    former: formerThings(earlier, anchor),
    backFrom: latest > anchor.revision ? latest : undefined,
  };
  if (anchor.base || earlier.revision > anchor.revision) return next;
  return { ...next, base: earlier.revision < anchor.revision ? baseOf(earlier) : earlier.base };
}

/** All that it names, whatever the kind. */
export const thingsOfAnchor = ({ things = [], providerThings = [] }: Partial<ContentDigests>): Thing[] => [
  ...things,
  ...providerThings,
];

function formerThings(earlier: ProviderSyncAnchor, anchor: ProviderSyncAnchor): Thing[] {
  const current = new Set(thingsOfAnchor(anchor));
  const former = new Set([...(earlier.former ?? []), ...thingsOfAnchor(earlier)]);
  return [...former].filter((thing) => !current.has(thing)).slice(-MOST_FORMER_THINGS);
}

/** What was agreed on, for when the anchor itself names something else. */
export function baseOf({
  contentDigest,
  providersDigest,
  providerThings,
  things,
}: ContentDigests): ContentDigests {
  return { contentDigest, providersDigest, providerThings, things };
}

export const setProviderSyncAnchor = (anchor: ProviderSyncAnchor) => setJsonItem(ANCHOR, anchor);
export const clearProviderSyncAnchor = () => AsyncStorage.removeItem(ANCHOR);

export async function getProviderSyncPendingOperation(): Promise<ProviderSyncPendingOperation | null> {
  const record = await getJsonItem<unknown>(PENDING);
  return isPendingOperation(record) ? record : null;
}

export async function setProviderSyncPendingOperation(record: ProviderSyncPendingOperation): Promise<void> {
  if (!isPendingOperation(record)) throw new Error('Invalid provider sync pending operation');
  await setJsonItem(PENDING, record);
}

export const clearProviderSyncPendingOperation = () => AsyncStorage.removeItem(PENDING);

/** By which other devices tell who wrote a revision. */
export async function getProviderSyncDeviceId(crypto: ProviderSyncCrypto): Promise<string> {
  const stored = await AsyncStorage.getItem(DEVICE_ID);
  if (stored && /^[\da-f]{32}$/i.test(stored)) return stored;
  const deviceId = providerSyncBytesToHex(await crypto.randomBytes(16));
  await AsyncStorage.setItem(DEVICE_ID, deviceId);
  return deviceId;
}

/** The person wants this device to sync by itself. */
export const hasProviderSyncConsent = async () => (await AsyncStorage.getItem(CONSENT)) === 'true';

export const setProviderSyncConsent = (hasConsent: boolean) =>
  hasConsent ? AsyncStorage.setItem(CONSENT, 'true') : AsyncStorage.removeItem(CONSENT);

export async function getLastProviderSyncAt(): Promise<string | null> {
  const text = await AsyncStorage.getItem(LAST_SYNC);
  return isDateText(text) ? text : null;
}

export const setLastProviderSyncAt = (time: string) => AsyncStorage.setItem(LAST_SYNC, time);

/** When somebody last removed a provider here. */
export async function getProviderRemovedAt(): Promise<number> {
  const text = await AsyncStorage.getItem(REMOVED_AT);
  return text === null ? Number.NEGATIVE_INFINITY : Number(text);
}

export const setProviderRemovedAt = (time: number) => AsyncStorage.setItem(REMOVED_AT, String(time));

/** Earlier versions kept these; nothing reads them. */
export const clearLegacyProviderSyncOrchestrationState = () =>
  AsyncStorage.removeMany([OLDER_MODE, OLDER_RESET]);

/** Forgets all that sync keeps on this device. The backup in the cloud stays, as the caller has to say. */
export async function clearProviderSyncLocalState(options: { preserveRemoteBackup: true }): Promise<void> {
  if (options?.preserveRemoteBackup !== true) {
    throw new Error('Provider sync local reset must preserve the remote backup');
  }
  await Promise.all([
    AsyncStorage.removeMany([
      CONSENT,
      ANCHOR,
      DEVICE_ID,
      LAST_SYNC,
      OLDER_MODE,
      PENDING,
      REMOVED_AT,
      OLDER_RESET,
      OWN_FILE,
    ]),
    providerSyncVaultStore.clear(),
  ]);
}
