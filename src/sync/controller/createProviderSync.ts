import type { CreateProviderSync } from '../../state/providerSync/providerSync';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { ProviderSyncController } from './ProviderSyncController';

/** Sync with the cloud that the runtime reaches, for the state root. */
export function createProviderSyncWith(runtime: ProviderSyncRuntime): CreateProviderSync {
  return (services) => new ProviderSyncController(runtime, services);
}
