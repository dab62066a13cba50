import { nativeModule } from './nativeModules';

/** Items of the second class never enter a backup or an export. */
export type SecureAccess = 'afterFirstUnlock' | 'afterFirstUnlockThisDeviceOnly';

export interface SecureStore {
  /** `null` means that there is no such item; a failed read rejects. */
  getItem(key: string): Promise<string | null>;
  setItem(key: string, text: string, access: SecureAccess): Promise<void>;
  /** A missing item is success. */
  deleteItem(key: string): Promise<void>;
}

export const secureStore = nativeModule('secureStore');
