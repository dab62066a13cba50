import { AsyncStorage } from '../../core/storage/asyncStorage';
import { PROVIDER_SYNC_OWN_FILE_STORAGE_KEY as KEY } from '../../core/storage/storageKeys';
import type { StoredText } from './StoredText';

export const ownBackupId: StoredText = {
  read: () => AsyncStorage.getItem(KEY),
  write: (id) => AsyncStorage.setItem(KEY, id),
  delete: () => AsyncStorage.removeItem(KEY),
};
