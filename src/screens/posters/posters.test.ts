/*
 * Checks the keys of poster tiles and the grid that they are laid out in. The first test lists one
 * series three times and follows its keys to the suffixed form and back. The second runs the
 * metrics of six screens through the preview decision and the grid layout, then compares columns
 * and leftover width.
 */
import { expect, test } from 'vitest';
import { hasRoomForPreview } from '../../browse/hasRoomForPreview';
import { buildTvPlatformMetrics } from '../../tv/tokens/tvPlatformMetrics';
import { baseKeyOf, listPosterEntries, type PosterTitle } from './posterEntries';
import { resolvePosterGridLayout } from './posterGridLayout';

test('a series that a category lists three times has three tiles of its own', () => {
  const series = { id: '7', name: 'Tide', group: 'Drama', seasons: [] } as unknown as PosterTitle;
  const keys = listPosterEntries([series, series, series]).map(({ key }) => key);
  expect(keys).toEqual(['Drama::7::Tide', 'Drama::7::Tide::duplicate:1', 'Drama::7::Tide::duplicate:2']);
  expect(new Set(keys.map(baseKeyOf)).size).toBe(1);
});

test('posters fill their row on each screen, and only a television shows a preview beside them', () => {
  // The preview is decided from the full width, the grid from what is left of it: 1920 with 296
  // taken leaves 1624.
  const show = (isTV: boolean, width: number, height: number, taken: number) => {
    const metrics = buildTvPlatformMetrics({ isAndroidTV: isTV, width, height });
    const hasPreview = hasRoomForPreview({ isTV, width }, metrics);
    const place = { width: width - taken, height, isTV, hasPreview };
    const { numColumns, tile } = resolvePosterGridLayout(place, metrics);
    // Gaps lie only between tiles, so 7 columns have 6 of them.
    const row = numColumns * tile.width + (numColumns - 1) * metrics.tile.gridGap;
    const unused = place.width - 2 * metrics.layout.contentGutter - row;
    // A leftover of numColumns or more would have let each tile be a whole unit wider; a negative
    // one means that the row overflows.
    return { hasPreview, numColumns, isFull: unused >= 0 && unused < numColumns };
  };
  expect([
    show(true, 960, 540, 72),
    show(true, 1920, 1080, 64 + 232),
    show(false, 400, 800, 0),
    show(false, 360, 640, 0),
    show(false, 1000, 800, 0),
    show(false, 800, 400, 0),
  ]).toEqual([
    { hasPreview: false, numColumns: 8, isFull: true },
    { hasPreview: true, numColumns: 7, isFull: true },
    { hasPreview: false, numColumns: 2, isFull: true },
    { hasPreview: false, numColumns: 2, isFull: true },
    { hasPreview: false, numColumns: 5, isFull: true },
    { hasPreview: false, numColumns: 4, isFull: true },
  ]);
});
