import { useEffect, useEffectEvent, useRef } from 'react';
import type { ProviderLibraryDataGroup } from './libraryGroups';

/**
 * A refresh can take everything out of the category that people are in: they go on in another one. Whoever chooses an
 * empty category sees that it is.
 */
export function useEmptiedCategory(
  category: ProviderLibraryDataGroup | null,
  hasItems: boolean,
  leave: () => void,
): void {
  const filled = useRef<string>(undefined);
  const letGo = useEffectEvent(leave);
  const { key, count } = category ?? {};
  useEffect(() => {
    if (hasItems) filled.current = key;
    else if (count === 0 && key === filled.current) letGo();
  }, [key, count, hasItems]);
}
