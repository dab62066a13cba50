import { useCallback, useEffect, useState } from 'react';
import { clock } from '../../native/clock';
import { resolveNearestTvFocusKey } from '../../tv/focusOwner/resolveNearestTvFocusKey';
import type { HomeFocus } from './HomeFocus';
import type { HomeRail } from './homeTiles';
import type { PlacedTile } from './TvHomeTile';

/** A removed tile has left its rail by then. */
const RAILS_SETTLE_MS = 80;

/** Of its own rail; of an empty one, those of the rail that holds the same kind. */
function keysAround({ railId, tile }: PlacedTile, rails: readonly HomeRail[]): string[] {
  const rail =
    rails.find(({ id }) => id === railId) ??
    rails.find(({ tiles }) => tiles.some(({ kind }) => kind === tile.kind));
  return rail?.tiles.map(({ key }) => key) ?? [];
}

/** The menu of a tile. When it closes, focus goes to the tile or to what has taken its place. */
export function useHomeMenu(focus: HomeFocus, rails: readonly HomeRail[]) {
  const [target, open] = useState<PlacedTile | null>(null);
  const [left, setLeft] = useState<PlacedTile | null>(null);

  const close = useCallback(
    (options?: { restoreFocus: false }) => {
      open(null);
      setLeft(options ? null : target);
    },
    [target],
  );

  const keys = left ? keysAround(left, rails) : [];
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the rail begins the wait anew
  useEffect(() => {
    if (!left) return;
    return clock.setTimer(() => {
      const key = resolveNearestTvFocusKey({
        orderedKeys: keys,
        triggerKey: left.tile.key,
        triggerIndex: left.index,
      });
      if (key) {
        focus.remember(key);
        focus.focusTile(key);
      } else focus.focusPrimary();
      setLeft(null);
    }, RAILS_SETTLE_MS);
  }, [focus, left, keys.join('\n')]);

  return { target, open, close };
}
