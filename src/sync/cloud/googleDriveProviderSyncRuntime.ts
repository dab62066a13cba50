import { clock } from '../../native/clock';
import { deviceFacts } from '../../native/deviceFacts';
import { googleDriveAuth } from '../../native/googleDriveAuth';
import { googleDrivePairingCrypto } from '../../native/googleDrivePairingCrypto';
import { googleServicesAt } from '../../native/googleServices';
import { httpClient } from '../../native/httpClient';
import { createGoogleDriveMobileAccount } from './createGoogleDriveMobileAccount';
import { createGoogleDriveProviderSyncRuntime } from './createGoogleDriveProviderSyncRuntime';
import type { ProviderSyncRuntime } from './ProviderSyncRuntime';
import { pairingStore } from './pairing/pairingStore';

export const googleDriveProviderSyncRuntime: ProviderSyncRuntime = createGoogleDriveProviderSyncRuntime({
  httpClient,
  drive: googleServicesAt(deviceFacts.cloudService).drive,
  account: createGoogleDriveMobileAccount(googleDriveAuth),
  pairing: { crypto: googleDrivePairingCrypto, store: pairingStore, now: clock.now },
});

/** The cloud that this device keeps its backup in. */
export const providerSyncPlatform = googleDriveProviderSyncRuntime;
