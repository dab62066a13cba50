/** Hours only where there are any. */
export function formatPlayerDuration(milliseconds: number | undefined): string {
  const total = milliseconds && milliseconds > 0 && Number.isFinite(milliseconds) ? milliseconds : 0;
  const seconds = Math.floor(total / 1000);
  const hours = Math.floor(seconds / 3600);
  const rest = [Math.floor((seconds % 3600) / 60), seconds % 60].map((part) => String(part).padStart(2, '0'));
  return [...(hours > 0 ? [hours] : []), ...rest].join(':');
}

/** A place that is being chosen counts already. */
export function resolvePlayerPlaybackPercent(input: {
  currentTime: number;
  duration: number;
  pendingSeekTime: number | undefined;
}): number {
  const { currentTime, duration, pendingSeekTime } = input;
  if (!(duration > 0)) return 0;
  return Math.min(100, Math.max(0, ((pendingSeekTime ?? currentTime) / duration) * 100));
}

/** Players call a stream without a name so. */
const NO_NAME = 'player';

export function resolvePlayerPlaybackTitle(input: {
  routeTitle: string | undefined;
  streamName: string | undefined;
  currentProgramTitle: string | undefined;
  currentChannelName: string | undefined;
  fallbackTitle: string;
}): string {
  const { routeTitle, streamName, currentProgramTitle, currentChannelName, fallbackTitle } = input;
  const name = streamName?.toLowerCase() === NO_NAME ? '' : streamName;
  return routeTitle || name || currentProgramTitle || currentChannelName || fallbackTitle;
}
