import { type ReactNode, useLayoutEffect } from 'react';
import { beginShortWait } from './shortWaits';
import { useHasLasted } from './useHasLasted';

interface LongWaitProps {
  children?: ReactNode;
  /** What counts as long. */
  ms?: number;
}

/** Stands where the screen waits for something. It shows what there is to say about it only when that takes long. */
export function LongWait({ children, ms }: LongWaitProps) {
  const hasLasted = useHasLasted(true, ms);
  useLayoutEffect(() => (hasLasted ? undefined : beginShortWait()), [hasLasted]);
  return hasLasted && children;
}
