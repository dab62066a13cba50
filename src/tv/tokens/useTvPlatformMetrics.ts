import { useMemo } from 'react';
import { isAndroidTV } from '../../core/device/runtimePlatform';
import { useWindowFacts } from '../../ui/ui';
import { buildTvPlatformMetrics, type TvPlatformMetrics } from './tvPlatformMetrics';

/** The sizes for the window as it is now; the same record until it changes. */
export function useTvPlatformMetrics(): TvPlatformMetrics {
  const { width, height, fontScale, scale } = useWindowFacts();
  return useMemo(
    () => buildTvPlatformMetrics({ isAndroidTV, width, height, fontScale, pixelRatio: scale }),
    [width, height, fontScale, scale],
  );
}
