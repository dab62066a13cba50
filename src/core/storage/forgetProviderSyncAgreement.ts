import { AsyncStorage, getJsonItem } from './asyncStorage';
import {
  PROVIDER_SYNC_ANCHOR_STORAGE_KEY as ANCHOR,
  PROVIDER_SYNC_PENDING_OPERATION_STORAGE_KEY as PENDING,
} from './storageKeys';

/**
 * For whoever finds a stored list damaged, before an empty one takes its place: sync would take that for the person's
 * wish and empty the list on every device. Without an agreement it asks them, and the cloud gives everything back.
 */
export async function forgetProviderSyncAgreement(): Promise<void> {
  const pending = await getJsonItem<{ operation?: unknown }>(PENDING);
  await AsyncStorage.removeMany(pending?.operation === 'delete' ? [ANCHOR] : [ANCHOR, PENDING]);
}
