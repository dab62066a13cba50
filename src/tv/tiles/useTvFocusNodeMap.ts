/*
 * Collects the tags of mounted elements in React state, so that a screen renders again once a link
 * target appears, changes or goes away.
 */
import { useCallback, useState } from 'react';
import { type TvElement, tagOf } from '../../ui/ui';

export type RegisterTvFocusNode = (key: string, element: TvElement | null) => void;

const NO_NODES: ReadonlyMap<string, number> = new Map();

/** The tags of a screen's mounted elements by focus key, for links from one element to another. */
export function useTvFocusNodeMap(enabled = true): {
  nodeByKey: ReadonlyMap<string, number>;
  registerNode: RegisterTvFocusNode;
} {
  const [nodeByKey, setNodeByKey] = useState(NO_NODES);
  const registerNode = useCallback<RegisterTvFocusNode>(
    (key, element) => {
      if (!enabled) return;
      const tag = tagOf(element);
      // The updater form lets several elements register in one commit without losing each other's
      // entries.
      setNodeByKey((known) => {
        // Returning the same map spares a render, also when an unknown key is taken away.
        if (known.get(key) === tag) return known;
        const changed = new Map(known);
        if (tag === undefined) changed.delete(key);
        else changed.set(key, tag);
        return changed;
      });
    },
    [enabled],
  );
  return { nodeByKey, registerNode };
}
