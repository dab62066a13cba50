import { createPublishedValue } from '../../core/publishedValue';
import type { TvElement } from '../../ui/ui';

/** An element above the end of a rail, and whether Up leads there: from the tiles below it, and from the last one. */
export class UpperNeighbour {
  readonly element: { current: TvElement | null } = { current: null };
  readonly isInReach = createPublishedValue(false);
  #tile: TvElement | null = null;

  /** The rail has scrolled to the tile already. */
  follow(tile: TvElement, isLast: () => boolean): void {
    this.#tile = tile;
    tile.measureInWindow?.((tileLeft, _, tileWidth) =>
      this.element.current?.measureInWindow?.((left) => {
        if (tile === this.#tile) this.isInReach.set(tileLeft + tileWidth > left || isLast());
      }),
    );
  }

  /** The focus has left the rail and its neighbour. */
  forget = (): void => {
    this.#tile = null;
    this.isInReach.set(false);
  };
}
