import { getJsonItem, setJsonItem } from '../../../core/storage/asyncStorage';
import { EPG_GUIDE_PREFERENCES_STORAGE_KEY } from '../../../core/storage/storageKeys';
import { createAsyncMutationQueue } from '../../../core/timing/createAsyncMutationQueue';

interface EpgGuidePreferences {
  favoritesOnlyByScope?: Record<string, boolean>;
}

/** All scopes lie in one text: two saves at once would lose one. */
const inTurn = createAsyncMutationQueue();

const readPreferences = async () =>
  (await getJsonItem<EpgGuidePreferences>(EPG_GUIDE_PREFERENCES_STORAGE_KEY)) ?? {};

/** What a choice counts for: all providers together, or one of them. */
export function buildEpgGuidePreferenceScope({
  isAllProvidersScope,
  profileId,
}: {
  isAllProvidersScope: boolean;
  profileId?: string | null;
}): string {
  if (isAllProvidersScope) return 'providers:all';
  return `profile:${profileId?.trim() || 'default'}`;
}

export async function loadEpgGuideFavoritesOnly(scope: string): Promise<boolean> {
  return (await readPreferences()).favoritesOnlyByScope?.[scope] === true;
}

export function saveEpgGuideFavoritesOnly(scope: string, favoritesOnly: boolean): Promise<void> {
  return inTurn(async () => {
    const preferences = await readPreferences();
    const favoritesOnlyByScope = { ...preferences.favoritesOnlyByScope, [scope]: favoritesOnly };
    await setJsonItem(EPG_GUIDE_PREFERENCES_STORAGE_KEY, { ...preferences, favoritesOnlyByScope });
  });
}
