import { type ReactNode, useLayoutEffect } from 'react';
import { beginShortWait } from './shortWaits';
import { useHasLasted } from './useHasLasted';

/** Stands where the screen waits for something. It shows what there is to say about it only when that takes long. */
export function LongWait({ children }: { children?: ReactNode }) {
  const hasLasted = useHasLasted(true);
  useLayoutEffect(() => (hasLasted ? undefined : beginShortWait()), [hasLasted]);
  return hasLasted && children;
}
