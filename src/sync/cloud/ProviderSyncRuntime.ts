import type { ProviderSyncConnectionState } from '../../state/providerSync/ProviderSyncState';
import type { ProviderSyncCloudAdapter } from '../operations/ProviderSyncCloudAdapter';

/** How this device reaches the person's cloud. What a device cannot do is missing. */
export interface ProviderSyncRuntime {
  /** For texts. */
  displayName: string;
  adapter: ProviderSyncCloudAdapter;
  getConnectionState(): Promise<ProviderSyncConnectionState>;
  deleteBackup(signal?: AbortSignal): Promise<void>;
  disconnect(): Promise<void>;
  /** Asks the person to sign in. */
  authorize?(): Promise<void>;
  /** For a device that has to be confirmed on another one. */
  beginAuthorization?(): Promise<GoogleDriveDeviceAuthorization>;
  /** Rejects until the person has confirmed it. */
  completeAuthorization?(authorization: GoogleDriveDeviceAuthorization): Promise<void>;
  pairing?: GoogleDrivePairing;
}

export interface GoogleDriveDeviceAuthorization {
  deviceCode: string;
  /** What the person types at the address. */
  userCode: string;
  verificationUrl: string;
  expiresAt: number;
  /** Between two attempts to complete. */
  intervalSec: number;
}

export interface GoogleDrivePairingVault {
  vaultId: string;
  /** 64 hexadecimal digits. */
  vaultKey: string;
}

/** Hands the key of the backup from a device that has it to one that shows an eight-digit code. Signals end requests. */
export interface GoogleDrivePairing {
  begin(
    expectedRemoteIdentity: string,
    signal?: AbortSignal,
  ): Promise<{ sessionId: string; code: string; expiresAt: number }>;
  approve(
    code: string,
    vault: GoogleDrivePairingVault,
    expectedRemoteIdentity: string,
    signal?: AbortSignal,
  ): Promise<{ status: 'approved'; sessionId: string; expiresAt: number }>;
  complete(
    sessionId: string,
    expectedRemoteIdentity: string,
    signal?: AbortSignal,
  ): Promise<
    | { status: 'pending'; sessionId: string; expiresAt: number }
    | ({ status: 'success'; sessionId: string; expectedRemoteIdentity: string } & GoogleDrivePairingVault)
  >;
  cancel(sessionId: string, signal?: AbortSignal): Promise<void>;
  /** Ends an expired session, or the named one, and removes what is left of ended ones. */
  cleanup(sessionId?: string, signal?: AbortSignal): Promise<void>;
}
