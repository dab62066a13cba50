import { useContext, useEffectEvent, useLayoutEffect } from 'react';
import { FocusRootContext, focusEngine } from './remote';
import type { TvElement } from './tvProps';

/**
 * Hears which element has the focus, null when it is lost, and whether a direction key has moved it; silent while
 * another layer covers the route, and on a phone.
 */
export function useFocusWatcher(listener: (element: TvElement | null, isByKey: boolean) => void): void {
  const root = useContext(FocusRootContext);
  const hear = useEffectEvent(listener);
  // Elements ask for the focus as they are drawn, and it is told soon after.
  useLayoutEffect(
    () =>
      focusEngine.watch(root, (holder, isByKey) => hear((holder?.view ?? null) as TvElement | null, isByKey)),
    [root],
  );
}
