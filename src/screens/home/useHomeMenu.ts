import { useCallback, useEffect, useState } from 'react';
import type { PlacedTile } from './TvHomeTile';

/** The menu of a tile. `onClosed` hears when nothing covers the dashboard any more. */
export function useHomeMenu(onClosed: () => void) {
  const [target, open] = useState<PlacedTile | null>(null);
  const close = useCallback(() => open(null), []);
  useEffect(() => {
    if (!target) onClosed();
  }, [target, onClosed]);
  return { target, open, close };
}
