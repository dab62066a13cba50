import { useState } from 'react';
import type { FavoriteSortMode } from './favoriteOrders';

/** An order that people have just made is the one that they want to see. */
export function useFavoriteSortMode(hasManualOrder: boolean) {
  const [mode, setMode] = useState<FavoriteSortMode>(hasManualOrder ? 'manual' : 'added');
  const [hadManualOrder, setHadManualOrder] = useState(hasManualOrder);
  if (hadManualOrder !== hasManualOrder) {
    setHadManualOrder(hasManualOrder);
    if (hasManualOrder) setMode('manual');
    else if (mode === 'manual') setMode('added');
  }
  return [mode, setMode] as const;
}
