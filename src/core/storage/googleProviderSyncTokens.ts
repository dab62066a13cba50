/*
 * Keeps the sync tokens in the secure store and clears away plain copies under the same key.
 * Reading asks the secure store first and moves a plain copy only if that has nothing.
 */
import { secureStore } from '../../native/secureStore';
import { AsyncStorage } from './asyncStorage';
import { GOOGLE_TOKEN_STORAGE_KEY } from './storageKeys';

const storeSecurely = (text: string) =>
  secureStore.setItem(GOOGLE_TOKEN_STORAGE_KEY, text, 'afterFirstUnlock');

/** The tokens as JSON text. A plain copy of an earlier version moves into the secure store or is gone. */
export async function readGoogleProviderSyncTokens(): Promise<string | null> {
  const secured = await secureStore.getItem(GOOGLE_TOKEN_STORAGE_KEY);
  if (secured) return secured;
  const plain = await AsyncStorage.getItem(GOOGLE_TOKEN_STORAGE_KEY);
  if (!plain) return null;
  try {
    await storeSecurely(plain);
  } finally {
    // Runs even if the secure write fails; the caller then gets that error instead of the tokens.
    await AsyncStorage.removeItem(GOOGLE_TOKEN_STORAGE_KEY);
  }
  return plain;
}

export async function writeGoogleProviderSyncTokens(text: string): Promise<void> {
  // The plain copy goes only after the secure write has succeeded.
  await storeSecurely(text);
  await AsyncStorage.removeItem(GOOGLE_TOKEN_STORAGE_KEY);
}

export async function clearGoogleProviderSyncTokens(): Promise<void> {
  // Both deletions start at once, so a failure of one does not keep the other from running.
  await Promise.all([
    secureStore.deleteItem(GOOGLE_TOKEN_STORAGE_KEY),
    AsyncStorage.removeItem(GOOGLE_TOKEN_STORAGE_KEY),
  ]);
}
