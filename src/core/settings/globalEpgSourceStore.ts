import { secureStore } from '../../native/secureStore';
import { logger } from '../logging/logger';
import { hasSensitiveUrlCredentials } from '../logging/redaction';
import { normalizeAdditionalEpgUrls } from '../providerAddresses/epgSourceUrls';
import { AsyncStorage } from '../storage/asyncStorage';
import { forgetProviderSyncAgreement } from '../storage/forgetProviderSyncAgreement';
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

/**
 * For a batch that has to change more together with the list: `writeBatch` is handed the entry for it. An empty one says
 * that the list lies in the secure store, where it is by then; if the batch fails, the earlier one is back there.
 */
export function saveGlobalEpgSourcesInBatch(
  urls: readonly string[],
  writeBatch: (entry: readonly [key: string, text: string]) => Promise<void>,
): Promise<void> {
  return inOrder(async () => {
    const text = JSON.stringify(urls);
    if (!urls.some(hasSensitiveUrlCredentials)) {
      await writeBatch([KEY, text]);
      // Should it stay, the plain list goes before it.
      await secureStore.deleteItem(KEY).catch(() => {});
      return;
    }
    const before = await secureStore.getItem(KEY);
    await secureStore.setItem(KEY, text, 'afterFirstUnlockThisDeviceOnly');
    try {
      await writeBatch([KEY, '']);
    } catch (error) {
      const restored =
        before === null
          ? secureStore.deleteItem(KEY)
          : secureStore.setItem(KEY, before, 'afterFirstUnlockThisDeviceOnly');
      await restored.catch((failure) => logger.error('Failed to roll back global EPG sources', failure));
      throw error;
    }
  });
}

/** Lists of earlier versions lie in the plain store whatever they hold: they win, and take their proper place now. */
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
    await forgetProviderSyncAgreement().catch(() => {});
    return [];
  }
}
