import { secureStore } from '../../native/secureStore';
import { logger } from '../logging/logger';
import { hasSensitiveUrlCredentials } from '../logging/redaction';
import { normalizeAdditionalEpgUrls } from '../providerAddresses/epgSourceUrls';
import { AsyncStorage } from '../storage/asyncStorage';
import { GLOBAL_ADDITIONAL_EPG_URLS_STORAGE_KEY as KEY } from '../storage/storageKeys';
import { createAsyncMutationQueue } from '../timing/createAsyncMutationQueue';

// A list lies in one of two stores. Two writes that cross could each remove what the other has written.
const inOrder = createAsyncMutationQueue();

async function write(urls: readonly string[]): Promise<void> {
  const text = JSON.stringify(urls);
  if (urls.some(hasSensitiveUrlCredentials)) {
    await secureStore.setItem(KEY, text, 'afterFirstUnlockThisDeviceOnly');
    await AsyncStorage.removeItem(KEY);
    return;
  }
  await (urls.length > 0 ? AsyncStorage.setItem(KEY, text) : AsyncStorage.removeItem(KEY));
  await secureStore.deleteItem(KEY);
}

/** A list with a login in one of its addresses goes to the secure store as a whole, any other to the plain one. */
export function saveGlobalEpgSources(urls: readonly string[]): Promise<void> {
  return inOrder(() => write(urls));
}

/** A sync writes the plain store whatever the list holds: it wins, and takes its proper place now. */
function settlePlainSources(urls: readonly string[]): Promise<void> {
  return inOrder(async () => {
    const isMisplaced = urls.some(hasSensitiveUrlCredentials) || (await secureStore.getItem(KEY)) !== null;
    if (isMisplaced) await write(urls);
  });
}

/** Takes the plain store's text, which the settings read together with the others. */
export async function loadGlobalEpgSources(plainText: string | null): Promise<string[]> {
  try {
    const urls = normalizeAdditionalEpgUrls(
      JSON.parse(plainText || (await secureStore.getItem(KEY)) || '[]'),
    );
    if (plainText) {
      settlePlainSources(urls).catch((error) => logger.error('Failed to save global EPG sources', error));
    }
    return urls;
  } catch (error) {
    logger.warn('Failed to parse global EPG sources setting', error);
    return [];
  }
}
