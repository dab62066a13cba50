/*
 * Checks how the poster grid and the preview panel adapt to the screen, and how tiles widen to
 * fill their row. The expected numbers rest on the gaps and gutters from buildTvPlatformMetrics,
 * so a change there can alter them.
 */
import { expect, test } from 'vitest';
import { buildTvPlatformMetrics } from '../tv/tokens/tvPlatformMetrics';
import { hasRoomForPreview } from './hasRoomForPreview';
import { resolveTileGridLayout } from './tileGridLayout';

const { posterWidth, posterHeight, posterImageHeight } = buildTvPlatformMetrics({ isAndroidTV: false }).tile;
const POSTER = { width: posterWidth, height: posterHeight, imageHeight: posterImageHeight };

test('a phone has two posters in a row, and no panel beside them, nor has a tablet', () => {
  const metrics = buildTvPlatformMetrics({ isAndroidTV: false, width: 400, height: 800 });
  const television = buildTvPlatformMetrics({ isAndroidTV: true, width: 1920, height: 1080 });
  expect(hasRoomForPreview({ isTV: true, width: 1920 }, television)).toBe(true);
  for (const width of [400, 800, 1280])
    expect(hasRoomForPreview({ isTV: false, width }, metrics)).toBe(false);
  for (const width of [320, 400]) {
    const { numColumns, tile } = resolveTileGridLayout(
      { width, isTV: false, maxColumns: 8 },
      POSTER,
      metrics,
    );
    // Tile widths are rounded down, so the sum meets the full width only where the space left for
    // two tiles is even.
    const used = 2 * tile.width + metrics.tile.gridGap + 2 * metrics.layout.contentGutter;
    expect([numColumns, used]).toEqual([2, width]);
  }
});

test('tiles grow into what is left of the row, and their pictures keep their form', () => {
  const metrics = buildTvPlatformMetrics({ isAndroidTV: true, width: 960, height: 540 });
  const size = { width: 100, height: 180, imageHeight: 120 };
  // Six columns leave 142 for a tile. Its picture becomes 120 × 142 / 100 = 170.4, rounded to 170.
  // The 60 below the picture stay as they are, which makes 230, and the row gap of 8 gives a pitch
  // of 238.
  const { numColumns, tile, rowPitch } = resolveTileGridLayout(
    { width: 888, isTV: true, maxColumns: 6 },
    size,
    metrics,
  );
  expect({ numColumns, tile, rowPitch }).toEqual({
    numColumns: 6,
    tile: { width: 142, height: 230, imageHeight: 170 },
    rowPitch: 238,
  });
});
