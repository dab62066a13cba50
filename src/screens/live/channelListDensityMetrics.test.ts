/*
 * Pins down the row sizes for four devices. Each case lists the height with the provider's name,
 * then the height, padding and logo width without it.
 */
import { expect, test } from 'vitest';
import { buildTvPlatformMetrics } from '../../tv/tokens/tvPlatformMetrics';
import { resolveChannelListDensityMetrics } from './channelListDensityMetrics';

test.each([
  ['a small television', true, 960, 540, [100, 78, 3, 36]],
  ['a large television', true, 1920, 1080, [108, 86, 7, 42]],
  ['an Apple TV', true, 1920, 1080, [138, 114, 10, 80]],
  ['a phone', false, 400, 800, [64, 64, 8, 42]],
])('rows of %s, with and without the name of their provider', (device, isTV, width, height, sizes) => {
  // Both variants come from the same input, so a difference in height is due to the badge alone:
  // 100 against 78 on the small television, none on the phone.
  const [withProvider, without] = [true, false].map((showProviderBadge) =>
    resolveChannelListDensityMetrics({
      isTV,
      densityRowHeight: 64,
      tvMetrics: buildTvPlatformMetrics({ isAndroidTV: device !== 'an Apple TV', width, height }),
      showProviderBadge,
    }),
  );
  expect([
    withProvider?.channelRowHeight,
    without?.channelRowHeight,
    without?.channelPaddingVertical,
    without?.logoWidth,
  ]).toEqual(sizes);
});
