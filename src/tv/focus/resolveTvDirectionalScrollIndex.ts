import { isListIndex } from '../lists/gridLayout';

/** The item that a remote move leads to; null when the platform moves the focus by itself. */
export function resolveTvDirectionalScrollIndex(options: {
  currentIndex: number;
  itemCount: number;
  direction: 'up' | 'down';
  step: number;
  pageStep?: number;
  immediate?: boolean;
  repeated?: boolean;
  isAdjacentMounted?: boolean;
}): number | null {
  const { currentIndex, itemCount, direction, step, pageStep = step } = options;
  const { immediate = false, repeated = false, isAdjacentMounted = false } = options;
  if (!isListIndex(currentIndex) || itemCount <= 0) return null;
  if (!immediate && isAdjacentMounted) return null;
  const amount = immediate || repeated ? pageStep : step;
  const target = currentIndex + (direction === 'down' ? amount : -amount);
  return Math.min(Math.max(0, target), itemCount - 1);
}
