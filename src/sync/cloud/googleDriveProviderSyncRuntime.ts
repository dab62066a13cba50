import { deviceFacts } from '../../native/deviceFacts';
import { googleDriveAuth } from '../../native/googleDriveAuth';
import { googleServicesAt } from '../../native/googleServices';
import { httpClient } from '../../native/httpClient';
import { createGoogleDriveMobileAccount } from './createGoogleDriveMobileAccount';
import { createGoogleDriveProviderSyncRuntime } from './createGoogleDriveProviderSyncRuntime';
import type { ProviderSyncRuntime } from './ProviderSyncRuntime';

export const googleDriveProviderSyncRuntime: ProviderSyncRuntime = createGoogleDriveProviderSyncRuntime({
  httpClient,
  drive: googleServicesAt(deviceFacts.cloudService).drive,
  account: createGoogleDriveMobileAccount(googleDriveAuth),
});

/** The cloud that this device keeps its backup in. */
export const providerSyncPlatform = googleDriveProviderSyncRuntime;
