import { createPublishedValue } from '../../core/publishedValue';
import {
  type CreateProviderSync,
  PROVIDER_SYNC_OPERATIONS,
  type ProviderSyncOperations,
} from './providerSync';

const refuse = async () => ({ status: 'blocked', reason: 'unavailable' });

/** For an app without sync: it keeps nothing on the device and refuses what it is asked. */
export const createIdleProviderSync: CreateProviderSync = ({ readiness }) => ({
  published: createPublishedValue({ lastProviderSyncAt: null, isProviderSyncing: false }),
  operations: Object.fromEntries(
    PROVIDER_SYNC_OPERATIONS.map((name) => [name, refuse]),
  ) as ProviderSyncOperations,
  clearProviderSyncLocalState: async () => {},
  start() {
    readiness.markReady('syncMetadata');
    return () => {};
  },
});
