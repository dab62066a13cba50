import { useSyncExternalStore } from 'react';
import type { Off } from '../../native/off';

const query = typeof matchMedia === 'undefined' ? null : matchMedia('(prefers-reduced-motion: reduce)');

export const isMotionReduced = (): boolean => query?.matches === true;

export function onReducedMotionChange(run: (isReduced: boolean) => void): Off {
  const report = () => run(isMotionReduced());
  query?.addEventListener('change', report);
  return () => query?.removeEventListener('change', report);
}

/** Whether the person has asked the system for less motion; follows the setting. */
export const useReducedMotion = (): boolean => useSyncExternalStore(onReducedMotionChange, isMotionReduced);
