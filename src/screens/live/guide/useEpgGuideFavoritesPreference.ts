import { useEffect, useRef, useState } from 'react';
import {
  buildEpgGuidePreferenceScope,
  loadEpgGuideFavoritesOnly,
  saveEpgGuideFavoritesOnly,
} from './guidePreferences';

interface FavoritesPreferenceInput {
  profileId: string | undefined;
  isAllProvidersScope: boolean;
}

/** Whether the guide shows favourites only: each provider, and all together, keep their own choice. */
export function useEpgGuideFavoritesPreference(input: FavoritesPreferenceInput) {
  const scope = buildEpgGuidePreferenceScope(input);
  const [favoritesOnly, setFavoritesOnly] = useState(false);
  const loadedScope = useRef<string | null>(null);
  useEffect(() => {
    let isLatest = true;
    const load = async () => {
      const stored = await loadEpgGuideFavoritesOnly(scope).catch(() => null);
      if (!isLatest) return;
      loadedScope.current = scope;
      if (stored !== null) setFavoritesOnly(stored);
    };
    void load();
    return () => {
      isLatest = false;
    };
  }, [scope]);
  const toggleFavoritesOnly = () => {
    const next = !favoritesOnly;
    setFavoritesOnly(next);
    // Before it has been read, the stored choice is still to come and counts.
    if (loadedScope.current === scope) saveEpgGuideFavoritesOnly(scope, next).catch(() => {});
  };
  return { favoritesOnly, toggleFavoritesOnly };
}
