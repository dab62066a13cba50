/*
 * Ties one long-lived focus owner to a component that draws a virtualised list. Every render hands
 * the owner the newest options, the fast-scroll hook asks it where the focus stands and sends its
 * jumps back to it, and the caller gets the same owner to report focus and wishes to.
 */
import { useEffect, useInsertionEffect, useState } from 'react';
import type { TvDirectionalHandlingPolicy } from '../fastScroll/fastScrollRules';
import { useTVListFastScroll } from '../fastScroll/useTVListFastScroll';
import { TvVirtualizedFocusOwner, type TvVirtualizedFocusOwnerOptions } from './TvVirtualizedFocusOwner';

export interface TvVirtualizedFocusOptions extends TvVirtualizedFocusOwnerOptions {
  /** Turning it off lets the focus go. */
  enabled: boolean;
  directionalHandlingPolicy?: TvDirectionalHandlingPolicy;
  step?: number;
  pageStep?: number;
  isAdjacentMounted?(index: number, direction: 'up' | 'down'): boolean;
}

export type TvVirtualizedFocusController = Omit<TvVirtualizedFocusOwner, 'options' | 'jumpTo'>;

/** The focus of a virtualised list, with the jumps that the remote makes through it. */
export function useTvVirtualizedFocusController(
  options: TvVirtualizedFocusOptions,
): TvVirtualizedFocusController {
  const { enabled, itemKeys, directionalHandlingPolicy, step, pageStep, isAdjacentMounted } = options;
  const [owner] = useState(() => new TvVirtualizedFocusOwner(options));
  // Insertion effects run before item references are attached, so a reference that asks for focus
  // on mounting already reads the new options.
  useInsertionEffect(() => {
    owner.options = options;
  });
  // The cleanup exists only for an enabled run, so it fires when `enabled` turns false or the
  // component unmounts.
  useEffect(() => {
    if (enabled) return () => owner.deactivate();
  }, [owner, enabled]);
  useTVListFastScroll({
    enabled,
    itemCount: itemKeys.length,
    getCurrentIndex: () => owner.getCurrentIndex(),
    directionalHandlingPolicy,
    step,
    pageStep,
    isAdjacentMounted,
    onTargetIndex: (index, move) => owner.jumpTo(index, move),
  });
  return owner;
}
