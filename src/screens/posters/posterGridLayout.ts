import { getTvGridColumnCount } from '../../tv/grid/gridColumns';
import type { TvPlatformMetrics } from '../../tv/tokens/tvPlatformMetrics';

export interface PosterGridPlace {
  width: number;
  height: number;
  isTV: boolean;
  /** A panel beside the grid shows the title that has the focus. */
  hasPreview: boolean;
}

export interface PosterGridLayout {
  numColumns: number;
  /** From one row to the next. */
  rowPitch: number;
  drawDistance: number;
  tile: { width: number; height: number; imageHeight: number };
}

/** With a single column half of a small phone would stay empty. */
const LEAST_COLUMNS_ON_PHONE = 2;
/** Two lines of a name and one below it. */
const TEXTS_ON_PHONE = 76;
/** A window narrower than this has no room for a panel beside the posters. */
const LEAST_WIDTH_WITH_PREVIEW = 600;

export const hasRoomForPreview = (windowWidth: number, { layout }: TvPlatformMetrics): boolean =>
  layout.showPreviewPanel && windowWidth >= LEAST_WIDTH_WITH_PREVIEW;

/** As many posters in a row as fit, and each as wide as the row then allows. */
export function resolvePosterGridLayout(
  { width, height, isTV, hasPreview }: PosterGridPlace,
  { tile, layout }: TvPlatformMetrics,
): PosterGridLayout {
  const availableWidth = Math.max(tile.posterWidth, width - 2 * layout.contentGutter);
  const fitting = getTvGridColumnCount({
    availableWidth,
    tileWidth: tile.posterWidth,
    gap: tile.gridGap,
    maxColumns: hasPreview ? 7 : 8,
  });
  const numColumns = isTV ? fitting : Math.max(LEAST_COLUMNS_ON_PHONE, fitting);
  const tileWidth = Math.floor((availableWidth - (numColumns - 1) * tile.gridGap) / numColumns);
  const imageHeight = Math.round((tile.posterImageHeight * tileWidth) / tile.posterWidth);
  const tileHeight = imageHeight + (isTV ? tile.posterHeight - tile.posterImageHeight : TEXTS_ON_PHONE);
  const rowPitch = tileHeight + tile.gridRowGap;
  return {
    numColumns,
    rowPitch,
    drawDistance: isTV ? Math.max(2400, Math.round(3 * Math.max(rowPitch, height))) : 250,
    tile: { width: tileWidth, height: tileHeight, imageHeight },
  };
}
