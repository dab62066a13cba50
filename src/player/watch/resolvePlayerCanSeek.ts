import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

/** Seven days: whatever claims to be as long has no end that anybody knows. */
export const MAX_SEEKABLE_DURATION_MS = 604_800_000;

export const isSeekableDuration = (duration: number): boolean =>
  duration > 0 && duration < MAX_SEEKABLE_DURATION_MS;

const FILM_TYPES = new Set(['vod', 'movie', 'series']);
const FILM_TABS = new Set(['movies', 'series']);

/** Whether people can choose their place in the stream. Otherwise it counts as live. */
export function resolvePlayerCanSeek(input: {
  stream: PlaybackStream | null;
  channelIds: Pick<ReadonlySet<string>, 'has'>;
  duration: number;
  returnTab: string | undefined;
}): boolean {
  const { stream, channelIds, duration, returnTab = '' } = input;
  if (!stream?.id) return false;
  if (getCatchupChannelId(stream)) return true;
  const type = stream.type?.toLowerCase();
  if (type === 'live') return false;
  const url = stream.url.toLowerCase();
  if (FILM_TYPES.has(type) || FILM_TABS.has(returnTab.toLowerCase())) return true;
  if (/\/(movie|series)\/|\.(mp4|mkv|avi)$/.test(url)) return true;
  return !channelIds.has(stream.id) && isSeekableDuration(duration);
}
