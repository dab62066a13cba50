/*
 * Pins down the limits between the density profiles, a few sizes taken from the tables, and the
 * arithmetic that centres a line of text in its slot.
 */
import { expect, test } from 'vitest';
import { resolveTvInputLayout } from './resolveTvInputLayout';
import { tvMetroTheme } from './tvMetroTheme';
import { buildTvPlatformMetrics, resolveTvDensityProfile } from './tvPlatformMetrics';

// Standard begins just above 1100 by 620, and both sides must exceed their limit. Upright, zero
// and infinite sizes fall back to compact.
test.each([
  [1920, 1080, 'androidTvStandard'],
  [1101, 621, 'androidTvStandard'],
  [1100, 700, 'androidTvCompact'],
  [1280, 620, 'androidTvCompact'],
  [720, 1280, 'androidTvCompact'],
  [0, 1080, 'androidTvCompact'],
  [Number.POSITIVE_INFINITY, 1080, 'androidTvCompact'],
])('a television of %d by %d is %s', (width, height, profile) => {
  expect(resolveTvDensityProfile({ isAndroidTV: true, width, height })).toBe(profile);
  expect(resolveTvDensityProfile({ isAndroidTV: false, width, height })).toBe('appleTv');
});

test('sizes follow the density, and constant styles are compact', () => {
  const { tile, focus, layout } = buildTvPlatformMetrics({ isAndroidTV: true, width: 1920, height: 1080 });
  expect([tile.gridGap, tile.focusedScale, focus.focusedScale, layout.railWidth]).toEqual([6, 1.01, 1, 152]);
  expect(buildTvPlatformMetrics({ isAndroidTV: false }).layout.controlMinHeight).toBe(72);
  expect([tvMetroTheme.tile.channelWidth, tvMetroTheme.focus.ringWidth]).toEqual([156, 2]);
});

test('the line of a text field stands in the middle of its slot', () => {
  // Arguments left out stay undefined for the two font scales, so their defaults are tested too.
  // Rounding to one decimal hides floating point noise.
  const place = (...[slotHeight, lineHeight, fontScale, maxFontSizeMultiplier]: number[]) => {
    const options = {
      slotHeight: slotHeight ?? 0,
      lineHeight: lineHeight ?? 0,
      fontScale,
      maxFontSizeMultiplier,
    };
    const { verticalInsets, textTop, textBottom } = resolveTvInputLayout(options);
    return [verticalInsets, textTop, textBottom].map((value) => Math.round(value * 10) / 10);
  };
  expect(place(54, 21)).toEqual([33, 16.5, 37.5]);
  // The scale is held at 1.2, so the line is 25.2 high; 28.8 remain, half of it above.
  expect(place(54, 21, 1.5, 1.2)).toEqual([28.8, 14.4, 39.6]);
  // A negative slot counts as 0, and the insets do not go below 0 either.
  expect(place(-5, 21)).toEqual([0, 0, 21]);
});
