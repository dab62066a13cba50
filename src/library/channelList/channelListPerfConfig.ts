/** Settings of the virtualised channel list, under the list's own names. */
export interface ChannelListPerfConfig {
  initialNumToRender: number;
  maxToRenderPerBatch: number;
  /** Screen heights. */
  windowSize: number;
  /** Milliseconds. */
  updateCellsBatchingPeriod: number;
  removeClippedSubviews: boolean;
}

function perfConfig(
  initialNumToRender: number,
  maxToRenderPerBatch: number,
  windowSize: number,
  updateCellsBatchingPeriod: number,
  removeClippedSubviews: boolean,
): ChannelListPerfConfig {
  return {
    initialNumToRender,
    maxToRenderPerBatch,
    windowSize,
    updateCellsBatchingPeriod,
    removeClippedSubviews,
  };
}

const PHONE = perfConfig(12, 10, 6, 24, true);
// On a TV the focus engine must find the rows that lie just off the screen.
const ANDROID_TV = perfConfig(12, 8, 7, 30, false);
const APPLE_TV = perfConfig(10, 8, 6, 32, false);
const OTHER_TV = perfConfig(12, 10, 7, 24, false);

export function getChannelListPerfConfig({
  isTV,
  platformOS,
}: {
  isTV: boolean;
  platformOS: string;
}): ChannelListPerfConfig {
  if (!isTV) return PHONE;
  if (platformOS === 'android') return ANDROID_TV;
  return platformOS === 'ios' || platformOS === 'tvos' ? APPLE_TV : OTHER_TV;
}
