import { createPublishedValue } from '../../core/publishedValue';
import { usePublished } from '../../core/usePublished';
import type { TvElement } from '../../ui/ui';

/** Where focus enters the small player on a television; null while there is none. */
export const miniPlayerFocusTarget = createPublishedValue<TvElement | null>(null);

export const useMiniPlayerFocusTarget = () => usePublished(miniPlayerFocusTarget);
