import { useSyncExternalStore } from 'react';
import { createPublishedValue } from '../../core/publishedValue';
import type { TvElement } from '../../ui/ui';

/** Where focus enters the small player on a television; null while there is none. */
export const miniPlayerFocusTarget = createPublishedValue<TvElement | null>(null);

export const useMiniPlayerFocusTarget = () =>
  useSyncExternalStore(miniPlayerFocusTarget.subscribe, miniPlayerFocusTarget.get);
