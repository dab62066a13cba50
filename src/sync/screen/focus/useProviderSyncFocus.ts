/*
 * Links the screen's controls for the remote. Each render works out the order and the graph from
 * the flags; controlProps then gives a control its ref, its disabled state and its neighbours,
 * while ProviderSyncFocus moves the focus after the render.
 */
import { useEffect, useState } from 'react';
import { isTV } from '../../../core/device/runtimePlatform';
import { useTVFocusableRefMap } from '../../../tv/focus/useTVFocusableRefMap';
import { useTvFocusNodeRefs } from '../../../tv/tiles/useTvFocusNodeRefs';
import { buildProviderSyncFocusGraph } from './buildProviderSyncFocusGraph';
import {
  buildProviderSyncFocusOrder,
  PROVIDER_SYNC_FOCUS_KEYS,
  type ProviderSyncFocusFlags,
  type ProviderSyncFocusKey,
} from './buildProviderSyncFocusOrder';
import { ProviderSyncFocus } from './ProviderSyncFocus';

/** Ties the controls of the screen to each other. What is not in the order is disabled. */
export function useProviderSyncFocus(shown: ProviderSyncFocusFlags) {
  const order = buildProviderSyncFocusOrder(shown);
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(PROVIDER_SYNC_FOCUS_KEYS, isTV);
  const { refs, getRefCallback } = useTVFocusableRefMap(refCallbacks);
  // Made once, so it remembers the focus across renders; later orders reach it through settle.
  const [focus] = useState(() => new ProviderSyncFocus(refs, order));
  // Has no dependency list on purpose of the latest order: it runs after every render, when the
  // controls are mounted.
  useEffect(() => {
    if (isTV) focus.settle(order, shown.busy);
  });
  const graph = buildProviderSyncFocusGraph(order);
  return {
    want: (key: ProviderSyncFocusKey) => focus.want(key),
    controlProps(key: ProviderSyncFocusKey) {
      // The graph holds exactly the keys of the order, so a missing entry means disabled.
      const next = graph[key];
      return {
        ref: getRefCallback(key),
        disabled: !next,
        onFocus: isTV ? () => focus.notice(key) : undefined,
        ...(next && {
          nextFocusUp: nodeByKey.get(next.up),
          nextFocusDown: nodeByKey.get(next.down),
          nextFocusLeft: nodeByKey.get(next.left),
          nextFocusRight: nodeByKey.get(next.right),
        }),
      };
    },
  };
}

export type ProviderSyncControls = ReturnType<typeof useProviderSyncFocus>;
