import { useState } from 'react';
import type { TvElement } from '../../ui/ui';
import { useNewest } from '../useNewest';

type RefCallback = (element: TvElement | null) => void;

/**
 * The mounted elements of a list by key. A key always gets the same callback, so that drawing an item again leaves
 * its element alone. `others` are told of each element too.
 */
export function useTVFocusableRefMap(others?: ReadonlyMap<string, RefCallback>) {
  const newestOthers = useNewest(others);
  const [map] = useState(() => {
    const refs = new Map<string, TvElement>();
    const callbacks = new Map<string, RefCallback>();
    const createCallback = (key: string): RefCallback => {
      const callback: RefCallback = (element) => {
        newestOthers.current?.get(key)?.(element);
        if (element) refs.set(key, element);
        else refs.delete(key);
      };
      callbacks.set(key, callback);
      return callback;
    };
    return { refs, getRefCallback: (key: string) => callbacks.get(key) ?? createCallback(key) };
  });
  return map;
}
