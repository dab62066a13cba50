import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { findWatchedTitle } from '../../state/playback/findWatchedTitle';
import type { EntrySources } from '../../state/playback/useEntrySources';

/** The stream at the address that its provider has for it now; `null` where that is the one it has. */
export async function findRenewedStream(
  stream: PlaybackStream,
  sources: EntrySources,
): Promise<PlaybackStream | null> {
  const { id, providerId, type, catchup } = stream;
  // Portals are asked for the address when it plays.
  if (stream.playbackLocator) return null;
  if (type !== 'live') {
    const url = (await findWatchedTitle(stream, sources))?.streamUrl;
    return url && url !== stream.url ? { ...stream, url, direct_source: url } : null;
  }
  const channel = await sources.getChannelById(catchup?.channelId ?? id, providerId);
  // That of a recording may hold the time of the press, and be another one each time.
  if (!channel?.url || channel.url === (catchup ? catchup.liveUrl : stream.url)) return null;
  // The keys to the next channel go by its id, which a moved playlist changes as well.
  if (!catchup) return { ...stream, ...channelToPlaybackStream(channel) };
  const url = sources.getCatchupUrl(channel, catchup.startMs, catchup.endMs);
  return url ? { ...stream, url, catchup: { ...catchup, liveUrl: channel.url } } : null;
}
