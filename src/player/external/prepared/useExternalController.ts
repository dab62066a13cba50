import { useEffect, useLayoutEffect, useSyncExternalStore } from 'react';
import type { PublishedValue } from '../../../core/publishedValue';
import type { Off } from '../../../native/off';

interface ExternalController<Player, State> {
  published: Pick<PublishedValue<State>, 'get' | 'subscribe'>;
  update(player: Player): void;
  mount(): Off;
}

const follow = () => () => {};

/** Keeps a controller informed of the player, and the player of it. A device without the module has no controller. */
export function useExternalController<Player, State>(
  controller: ExternalController<Player, State> | null,
  player: Player,
): State | null {
  useLayoutEffect(() => controller?.update(player));
  useEffect(() => controller?.mount(), [controller]);
  return useSyncExternalStore(
    controller?.published.subscribe ?? follow,
    () => controller?.published.get() ?? null,
  );
}
