import { PROVIDER_SYNC_PAIRING_SECURE_STORAGE_KEY as KEY } from '../../../core/storage/storageKeys';
import { secureStore } from '../../../native/secureStore';
import type { StoredText } from '../StoredText';

export const pairingStore: StoredText = {
  read: () => secureStore.getItem(KEY),
  write: (text) => secureStore.setItem(KEY, text, 'afterFirstUnlockThisDeviceOnly'),
  delete: () => secureStore.deleteItem(KEY),
};
