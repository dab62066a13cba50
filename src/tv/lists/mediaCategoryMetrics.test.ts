/*
 * Pins the pane measures for both TV layouts and the limits of the row heights elsewhere.
 */
import { expect, test } from 'vitest';
import { resolveMediaCategoryMetrics } from './mediaCategoryMetrics';

// A row height of 60 still gets the compact layout: gap 9 is capped at 6, and half of 9 rounds to
// an inset of 5. The 7 and 19 rest on a focus ring of 3.
test.each([
  [74, 20, 12, [12, 6, 16, 12, 12, 12, 20]],
  [82, 20, 16, [12, 8, 16, 12, 12, 12, 20]],
  [58, 12, 6, [6, 3, 12, 4, 4, 7, 19]],
  [54, 8, 4, [4, 2, 8, 4, 4, 7, 19]],
  [60, 20, 9, [6, 5, 20, 4, 4, 7, 20]],
])(
  'on a TV with rows of %d, gutter %d and gap %d',
  (tvCategoryRowHeight, tvContentGutter, tvGridGap, sizes) => {
    const metrics = resolveMediaCategoryMetrics({
      width: 0,
      isTV: true,
      tvCategoryRowHeight,
      tvContentGutter,
      tvGridGap,
    });
    expect([
      metrics.rowGap,
      metrics.rowHorizontalInset,
      metrics.rowPaddingHorizontal,
      metrics.rowPaddingVertical,
      metrics.headerPaddingVertical,
      metrics.listPaddingTop,
      metrics.listPaddingBottom,
    ]).toEqual(sizes);
  },
);

test('phones and tablets take their row height from the density', () => {
  const heights = (densityRowHeight: number) =>
    [600, 599].map(
      (width) => resolveMediaCategoryMetrics({ width, isTV: false, densityRowHeight }).rowHeight,
    );
  // Density 50 gives 46 and 38, raised to 54 and 48; density 70 gives 66 and 58, cut to 60 and 52.
  expect([heights(64), heights(70), heights(50)]).toEqual([
    [60, 52],
    [60, 52],
    [54, 48],
  ]);
});
