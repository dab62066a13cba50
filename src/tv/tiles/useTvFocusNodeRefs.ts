import { useMemo, useState } from 'react';
import type { TvElement } from '../../ui/ui';
import { type RegisterTvFocusNode, useTvFocusNodeMap } from './useTvFocusNodeMap';

export type TvFocusNodeRefCallbacks = ReadonlyMap<string, (element: TvElement | null) => void>;

const NO_KEYS: readonly string[] = [];

/** As `useTvFocusNodeMap`, with a reference callback for each of the keys. */
export function useTvFocusNodeRefs(keys: readonly string[], enabled = true) {
  const { nodeByKey, registerNode } = useTvFocusNodeMap(enabled);
  const [cache] = useState(() => new Map());
  const refCallbacks = useMemo(
    () => buildTvFocusNodeRefCallbacks(enabled ? keys : NO_KEYS, cache, registerNode),
    [keys, enabled, cache, registerNode],
  );
  return { nodeByKey, refCallbacks, registerNode };
}

/**
 * A key that stays in the list keeps its callback: React would else take the element away and give it back whenever
 * the list changes. `cache` belongs to the caller and lives as long as the screen.
 */
export function buildTvFocusNodeRefCallbacks(
  keys: readonly string[],
  cache: Map<string, (element: TvElement | null) => void>,
  register: RegisterTvFocusNode,
): TvFocusNodeRefCallbacks {
  const listed = new Set(keys);
  for (const key of cache.keys()) if (!listed.has(key)) cache.delete(key);
  for (const key of listed) if (!cache.has(key)) cache.set(key, (element) => register(key, element));
  return new Map(cache);
}
