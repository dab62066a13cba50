import type { TvPlatformMetrics } from '../tv/tokens/tvPlatformMetrics';

const LEAST_WIDTH = 600;

/** Beside the posters of a phone, the panel would leave no room for them. */
export const hasRoomForPreview = (windowWidth: number, { layout }: TvPlatformMetrics): boolean =>
  layout.showPreviewPanel && windowWidth >= LEAST_WIDTH;
