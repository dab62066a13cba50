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
} from '../operations/ProviderSyncCloudAdapter';
import { logDriveFailure, logDriveSuccess } from './driveLog';
import { googleDriveAuthorizationErrorCode } from './GoogleDriveAccount';
import type { DriveFile, GoogleDriveFiles } from './GoogleDriveFiles';

const BACKUP_FILE = 'velmora-provider-sync-v4.json';
/** Plain, by an earlier version. */
const OLDER_FILE = 'velmora-provider-sync.json';

interface CloudState {
  current?: DriveFile;
  legacy?: DriveFile;
}

const fileVersion = (file?: DriveFile) => (file ? `${file.id}:${file.modifiedTime ?? ''}` : 'empty');

/** Another text, and somebody has written since. */
const cloudStateVersion = ({ current, legacy }: CloudState) =>
  JSON.stringify({ current: fileVersion(current), legacy: fileVersion(legacy) });

export async function findBackup(files: GoogleDriveFiles): Promise<CloudState> {
  const [current, legacy] = await Promise.all([files.findFile(BACKUP_FILE), files.findFile(OLDER_FILE)]);
  return { current, legacy };
}

/** One backup as one file. `openFiles` gives them with an access token that lasts for the operation. */
export function createGoogleDriveCloudAdapter(
  openFiles: (signal?: AbortSignal) => Promise<GoogleDriveFiles>,
): ProviderSyncCloudAdapter {
  return {
    async read(signal) {
      try {
        const files = await openFiles(signal);
        const found = await findBackup(files);
        const version = cloudStateVersion(found);
        if (found.current) return readEnvelope(await files.readFile(found.current), version);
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
      const files = await openFiles(signal);
      const before = await findBackup(files);
      if (cloudStateVersion(before) !== permit.readVersion) {
        throw new Error('Cloud revision changed after read');
      }
      await files.saveFile(BACKUP_FILE, content, before.current);
      const current = await files.findFile(BACKUP_FILE);
      // Two devices can write at the same moment: only one of them finds its own words again.
      if (!current || (await files.readFile(current)) !== content) {
        throw new Error('Cloud write confirmation failed');
      }
      let legacy = await files.findFile(OLDER_FILE);
      if (legacy && fileVersion(legacy) === fileVersion(before.legacy)) {
        await files.deleteFile(legacy);
        legacy = undefined;
      }
      logDriveSuccess('write', { revision: envelope.revision, payloadBytes: content.length });
      return {
        envelope,
        writePermit: { readVersion: cloudStateVersion({ current, legacy }) },
        ...(envelope.state === 'deleted' && { deletionKind: 'unverifiedDeletion' }),
      };
    },
  };
}

function readEnvelope(text: string, version: string): ProviderSyncCloudReadResult {
  let envelope: ProviderSyncEnvelope;
  try {
    envelope = parseProviderSyncEnvelope(text);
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
  const isAuthenticationFailure = ACCOUNT_WORDS.test(error instanceof Error ? error.message : '');
  if (isAuthenticationFailure) return 'accountUnavailable';
  return REASON_BY_CODE[googleDriveAuthorizationErrorCode(error)] ?? 'network';
}
