import type { TvPlatformMetrics } from '../tv/tokens/tvPlatformMetrics';

const LEAST_WIDTH = 600;

/** The panel beside the posters shows the focused one, and says what its remote does: fingers have neither. */
export const hasRoomForPreview = (
  { isTV, width }: { isTV: boolean; width: number },
  { layout }: TvPlatformMetrics,
): boolean => isTV && layout.showPreviewPanel && width >= LEAST_WIDTH;
