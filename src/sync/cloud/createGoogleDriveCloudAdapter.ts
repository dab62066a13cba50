import { jsonInTurns } from '../../core/storage/jsonInTurns';
import type { ProviderSyncBlockedReason } from '../../state/providerSync/ProviderSyncResult';
import { isRecord } from '../formats/jsonChecks';
import { parseLegacyProviderSyncPayload } from '../formats/legacy/parseLegacyProviderSyncPayload';
import { type ProviderSyncEnvelope, parseProviderSyncEnvelope } from '../formats/ProviderSyncEnvelope';
import { PROVIDER_SYNC_SCHEMA_VERSION } from '../formats/ProviderSyncSource';
import {
  cloudReadBlocked,
  cloudReadEmpty,
  cloudReadLegacy,
  cloudReadSuccess,
  type ProviderSyncCloudAdapter,
  type ProviderSyncCloudReadResult,
  ProviderSyncCloudWriteError,
  type ProviderSyncWritePermit,
} from '../operations/ProviderSyncCloudAdapter';
import { type BackupFiles, type CloudState, fileVersion } from './BackupFiles';
import { knownRefusal } from './CloudRefusal';
import { logDriveFailure, logDriveSuccess } from './driveLog';
import { googleDriveAuthorizationErrorCode } from './GoogleDriveAccount';
import type { DriveFile, GoogleDriveFiles } from './GoogleDriveFiles';

interface OpenCloud {
  files: GoogleDriveFiles;
  backup: BackupFiles;
}

/** Another text, and somebody has written since. */
const cloudStateVersion = ({ current, legacy }: Omit<CloudState, 'doubles'>) =>
  JSON.stringify({ current: fileVersion(current), legacy: fileVersion(legacy) });

/** One backup as one file. `open` gives the way to it with an access token that lasts for the operation. */
export function createGoogleDriveCloudAdapter(
  open: (signal?: AbortSignal) => Promise<OpenCloud>,
): ProviderSyncCloudAdapter {
  // A pass mostly finds what the look before it has found: as the same envelope, it is opened only once.
  let latest: { text: string; envelope: ProviderSyncEnvelope } | undefined;

  function parse(text: string): ProviderSyncEnvelope {
    if (text !== latest?.text) latest = { text, envelope: parseProviderSyncEnvelope(text) };
    return latest.envelope;
  }

  return {
    async read(signal) {
      try {
        const { files, backup } = await open(signal);
        const found = await backup.find();
        const version = cloudStateVersion(found);
        if (found.current) return readEnvelope(await files.readFile(found.current), version, parse);
        if (found.legacy) return readOlderBackup(await files.readFile(found.legacy), version);
        logDriveSuccess('read', { schemaVersion: 5, profileCount: 0 });
        return cloudReadEmpty(version);
      } catch (error) {
        const reason = readFailure(error);
        logDriveFailure('read', reason);
        return cloudReadBlocked(reason);
      }
    },

    async write(envelope, permit, signal) {
      // Before the last look at the cloud: nobody should write between that and the upload.
      const content = await jsonInTurns(envelope);
      try {
        const cloud = await open(signal);
        const after = await writeBackup(cloud, content, permit);
        logDriveSuccess('write', { revision: envelope.revision, payloadBytes: content.length });
        return {
          envelope,
          writePermit: { readVersion: cloudStateVersion(after) },
          ...(envelope.state === 'deleted' && { deletionKind: 'unverifiedDeletion' }),
        };
      } catch (error) {
        const reason = knownRefusal(error);
        throw reason ? new ProviderSyncCloudWriteError(reason) : error;
      }
    },
  };
}

/** Gives the state of the cloud once that holds exactly this content. */
async function writeBackup(
  { files, backup }: OpenCloud,
  content: string,
  { readVersion }: ProviderSyncWritePermit,
): Promise<Omit<CloudState, 'doubles'>> {
  const before = await backup.find();
  if (cloudStateVersion(before) !== readVersion) {
    // The first try of this device has only now arrived: nobody else has written, and its key must stay.
    const isOwnNews =
      before.current && !readVersion.includes(before.current.id) && (await backup.isOwn(before.current));
    throw new Error(isOwnNews ? UNCONFIRMED : 'Cloud revision changed after read');
  }
  if (before.current) await files.writeFile(before.current, content);
  else await backup.create(content);
  const { current, doubles } = await backup.find();
  // Two devices can write at the same moment: only one of them finds its own words again.
  if (!current || (await files.readFile(current)) !== content) throw new Error(UNCONFIRMED);
  let legacy = await backup.findLegacy();
  if (legacy && fileVersion(legacy) === fileVersion(before.legacy)) {
    await files.deleteFile(legacy);
    legacy = undefined;
  }
  await deleteDoubles(files, before.doubles, doubles);
  return { current, legacy };
}

const UNCONFIRMED = 'Cloud write confirmation failed';

/** Devices of earlier versions take one or the other. */
async function deleteDoubles(files: GoogleDriveFiles, before: DriveFile[], now: DriveFile[]): Promise<void> {
  const versions = new Set(before.map(fileVersion));
  const unchanged = now.filter((file) => versions.has(fileVersion(file)));
  // The next write comes by here again.
  await Promise.allSettled(unchanged.map((file) => files.deleteFile(file)));
}

function readEnvelope(
  text: string,
  version: string,
  parse: (text: string) => ProviderSyncEnvelope,
): ProviderSyncCloudReadResult {
  let envelope: ProviderSyncEnvelope;
  try {
    envelope = parse(text);
  } catch {
    // What is damaged can be deleted by anybody, and a household updates its devices one by one.
    if (isOfLaterVersion(text)) return cloudReadBlocked('unsupportedFormat');
    logDriveFailure('read', 'corrupt-remote');
    return cloudReadBlocked('corruptPayload');
  }
  logDriveSuccess('read', { schemaVersion: 5, revision: envelope.revision, payloadBytes: text.length });
  return cloudReadSuccess(envelope, version);
}

function isOfLaterVersion(text: string): boolean {
  try {
    const file: unknown = JSON.parse(text);
    return isRecord(file) && Number(file.schemaVersion) > PROVIDER_SYNC_SCHEMA_VERSION;
  } catch {
    return false;
  }
}

function readOlderBackup(text: string, version: string): ProviderSyncCloudReadResult {
  try {
    const file: unknown = JSON.parse(text);
    const schemaVersion = isRecord(file) ? file.schemaVersion : undefined;
    if (schemaVersion !== 1 && schemaVersion !== 2) return cloudReadBlocked('unsupportedFormat');
    return cloudReadLegacy(parseLegacyProviderSyncPayload(text, schemaVersion), version);
  } catch {
    logDriveFailure('read', 'corrupt-legacy');
    return cloudReadBlocked('corruptPayload');
  }
}

const REASON_BY_CODE: Record<string, ProviderSyncBlockedReason> = {
  E_GOOGLE_AUTH_REQUIRED: 'accountUnavailable',
  E_GOOGLE_SCOPE_DENIED: 'accountUnavailable',
  E_GOOGLE_AUTH_CANCELLED: 'accountUnavailable',
  E_GOOGLE_PLAY_SERVICES: 'unavailable',
  E_GOOGLE_AUTH_UNAVAILABLE: 'unavailable',
};

// "disconnected" is what a system says of a broken network.
const ACCOUNT_WORDS = /\bconnected|invalid_grant|unauthorized|access_denied|revoked|http 401|http 403/i;

function readFailure(error: unknown): ProviderSyncBlockedReason {
  const known = knownRefusal(error);
  if (known) return known;
  const isAuthenticationFailure = ACCOUNT_WORDS.test(error instanceof Error ? error.message : '');
  if (isAuthenticationFailure) return 'accountUnavailable';
  return REASON_BY_CODE[googleDriveAuthorizationErrorCode(error)] ?? 'network';
}
