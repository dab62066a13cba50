import { resolveTileGridLayout, type TileGridLayout } from '../../browse/tileGridLayout';
import type { TvPlatformMetrics } from '../../tv/tokens/tvPlatformMetrics';

export interface PosterGridPlace {
  width: number;
  height: number;
  isTV: boolean;
  /** A panel beside the grid shows the title that has the focus. */
  hasPreview: boolean;
}

export interface PosterGridLayout extends TileGridLayout {
  drawDistance: number;
}

/** Two lines of a name and one below it. */
const TEXTS_ON_PHONE = 76;

/** The grid of posters, and how much of it is drawn ahead. */
export function resolvePosterGridLayout(
  { width, height, isTV, hasPreview }: PosterGridPlace,
  metrics: TvPlatformMetrics,
): PosterGridLayout {
  const { posterWidth, posterHeight, posterImageHeight: imageHeight } = metrics.tile;
  const poster = {
    width: posterWidth,
    height: isTV ? posterHeight : imageHeight + TEXTS_ON_PHONE,
    imageHeight,
  };
  const grid = resolveTileGridLayout({ width, isTV, maxColumns: hasPreview ? 7 : 8 }, poster, metrics);
  const drawDistance = isTV ? Math.max(2400, Math.round(3 * Math.max(grid.rowPitch, height))) : 250;
  return { ...grid, drawDistance };
}
