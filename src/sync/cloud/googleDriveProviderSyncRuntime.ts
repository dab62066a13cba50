import { platformOS } from '../../core/device/runtimePlatform';
import { clock } from '../../native/clock';
import { deviceFacts } from '../../native/deviceFacts';
import { googleDriveAuth } from '../../native/googleDriveAuth';
import { googleDrivePairingCrypto } from '../../native/googleDrivePairingCrypto';
import { googleServicesAt } from '../../native/googleServices';
import { httpClient } from '../../native/httpClient';
import { createGoogleDriveDeviceAccount } from './createGoogleDriveDeviceAccount';
import { createGoogleDriveMobileAccount } from './createGoogleDriveMobileAccount';
import { createGoogleDriveProviderSyncRuntime } from './createGoogleDriveProviderSyncRuntime';
import { ownBackupId } from './ownBackupId';
import type { ProviderSyncRuntime } from './ProviderSyncRuntime';
import { pairingStore } from './pairing/pairingStore';

const { drive, tokens } = googleServicesAt(deviceFacts.cloudService);
const { now } = clock;

/** Elsewhere the person confirms the device on another one, for which a build needs a client of its own. */
const usesGoogleDriveMobileAuthorization = platformOS === 'android';
const BUILD_CLIENT = { id: '', secret: '' };

export const googleDriveProviderSyncRuntime: ProviderSyncRuntime = createGoogleDriveProviderSyncRuntime({
  httpClient,
  drive,
  account: usesGoogleDriveMobileAuthorization
    ? createGoogleDriveMobileAccount(googleDriveAuth)
    : createGoogleDriveDeviceAccount({ client: BUILD_CLIENT, httpClient, tokens, now }),
  ownBackupId,
  pairing: {
    crypto: usesGoogleDriveMobileAuthorization ? googleDrivePairingCrypto : null,
    store: pairingStore,
    now,
  },
});

/** The cloud that this device keeps its backup in. */
export const providerSyncPlatform = googleDriveProviderSyncRuntime;
