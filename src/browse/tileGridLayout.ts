import { getTvGridColumnCount } from '../tv/lists/gridColumns';
import type { TvPlatformMetrics } from '../tv/tokens/tvPlatformMetrics';

export interface TileSize {
  width: number;
  height: number;
  imageHeight: number;
}

export interface TileGridPlace {
  /** Of the grid alone. */
  width: number;
  isTV: boolean;
  maxColumns: number;
}

export interface TileGridLayout {
  numColumns: number;
  /** From one row to the next. */
  rowPitch: number;
  tile: TileSize;
}

/** With a single column half of a small phone would stay empty. */
const LEAST_COLUMNS_ON_PHONE = 2;

/** As many tiles in a row as fit, and each as wide as the row then allows. */
export function resolveTileGridLayout(
  { width, isTV, maxColumns }: TileGridPlace,
  size: TileSize,
  { tile: { gridGap, gridRowGap }, layout }: TvPlatformMetrics,
): TileGridLayout {
  const availableWidth = Math.max(size.width, width - 2 * layout.contentGutter);
  const fitting = getTvGridColumnCount({ availableWidth, tileWidth: size.width, gap: gridGap, maxColumns });
  const numColumns = isTV ? fitting : Math.max(LEAST_COLUMNS_ON_PHONE, fitting);
  const tileWidth = Math.floor((availableWidth - (numColumns - 1) * gridGap) / numColumns);
  const imageHeight = Math.round((size.imageHeight * tileWidth) / size.width);
  const tile = { width: tileWidth, height: size.height - size.imageHeight + imageHeight, imageHeight };
  return { numColumns, rowPitch: tile.height + gridRowGap, tile };
}
