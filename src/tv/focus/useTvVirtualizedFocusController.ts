import { useEffect, useInsertionEffect, useLayoutEffect, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { useFocusWatcher } from '../../ui/ui';
import type { TvDirectionalHandlingPolicy } from './fastScrollRules';
import { TvVirtualizedFocusOwner, type TvVirtualizedFocusOwnerOptions } from './TvVirtualizedFocusOwner';
import { useTVListFastScroll } from './useTVListFastScroll';

export interface TvVirtualizedFocusOptions extends TvVirtualizedFocusOwnerOptions {
  /** Turning it off lets the focus go, and all that is wanted: the sidebar has taken over. */
  enabled: boolean;
  directionalHandlingPolicy?: TvDirectionalHandlingPolicy;
  step?: number;
  pageStep?: number;
  isAdjacentMounted?(index: number, direction: 'up' | 'down'): boolean;
}

export type TvVirtualizedFocusController = Omit<TvVirtualizedFocusOwner, 'options' | 'jumpTo' | 'follow'>;

/** The focus of a virtualised list, with the jumps that the remote makes through it. */
export function useTvVirtualizedFocusController(
  options: TvVirtualizedFocusOptions,
): TvVirtualizedFocusController {
  const { enabled, isReady = true, itemKeys, directionalHandlingPolicy, step, pageStep } = options;
  const { section, isLoaded, hasMore } = options;
  const [owner] = useState(() => new TvVirtualizedFocusOwner(options));
  useInsertionEffect(() => {
    owner.options = { ...options, enabled: enabled || !isTV };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may be what a wish waits for
  useLayoutEffect(() => owner.serve(), [owner, itemKeys, section, isLoaded, enabled, isReady, hasMore, step]);
  useFocusWatcher((element, isByKey) => owner.follow(element, isByKey));
  useEffect(() => {
    if (enabled) return () => owner.deactivate();
  }, [owner, enabled]);
  useTVListFastScroll({
    enabled: enabled && isReady,
    itemCount: itemKeys.length,
    getCurrentIndex: () => owner.getCurrentIndex(),
    directionalHandlingPolicy,
    step,
    pageStep,
    isAdjacentMounted: options.isAdjacentMounted,
    onTargetIndex: (index, move) => owner.jumpTo(index, move),
  });
  return owner;
}
