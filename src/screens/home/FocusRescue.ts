import { resolveNearestTvFocusKey } from '../../tv/focus/resolveNearestTvFocusKey';
import { type FocusChangeEvent, isFocusNowhere, tagOf } from '../../ui/ui';
import type { HomeFocus } from './HomeFocus';
import type { HomeRail } from './homeTiles';
import type { PlacedTile } from './TvHomeTile';

function findPlace(key: string | undefined, rails: readonly HomeRail[]): PlacedTile | null {
  for (const { id, tiles } of rails) {
    const index = tiles.findIndex((tile) => tile.key === key);
    const tile = tiles[index];
    if (tile) return { tile, railId: id, index };
  }
  return null;
}

/** Of its own rail; of an empty one, those of the rail that holds the same kind. */
function keysAround({ railId, tile }: PlacedTile, rails: readonly HomeRail[]): string[] {
  const rail =
    rails.find(({ id }) => id === railId) ??
    rails.find(({ tiles }) => tiles.some(({ kind }) => kind === tile.kind));
  return rail?.tiles.map(({ key }) => key) ?? [];
}

/**
 * A load or a menu can take away what has focus. It then goes to the nearest tile of that rail, else to the primary
 * element, at the latest when that is there.
 */
export class FocusRescue {
  readonly #focus: HomeFocus;
  #rails: readonly HomeRail[] = [];
  /** What had focus last in the dashboard, and where it stands or stood when it is a tile. */
  #holder: unknown = null;
  #place: PlacedTile | null = null;
  #isElsewhere = false;

  constructor(focus: HomeFocus) {
    this.#focus = focus;
  }

  setRails(rails: readonly HomeRail[]): void {
    this.#rails = rails;
    this.#place = findPlace(this.#place?.tile.key, rails) ?? this.#place;
  }

  onFocusCapture = ({ target }: FocusChangeEvent): void => {
    this.#isElsewhere = false;
    this.#holder = target;
    this.#place = findPlace(this.#focus.keyOf(target), this.#rails);
  };

  onFocusLeave = (): void => {
    this.#isElsewhere = !isFocusNowhere();
    this.rescue();
  };

  /** What covered the dashboard has gone. */
  comeBack = (): void => {
    this.#isElsewhere &&= !isFocusNowhere();
    this.rescue();
  };

  rescue(): void {
    const isLost = this.#holder !== null && tagOf(this.#holder) === undefined;
    if (!isLost || this.#isElsewhere || !isFocusNowhere()) return;
    const key =
      this.#place &&
      resolveNearestTvFocusKey({
        orderedKeys: keysAround(this.#place, this.#rails),
        triggerKey: this.#place.tile.key,
        triggerIndex: this.#place.index,
      });
    if (!key || !this.#focus.focusTile(key)) this.#focus.focusPrimary();
  }
}
