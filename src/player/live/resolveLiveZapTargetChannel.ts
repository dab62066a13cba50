export type LiveZapIntent = 'zapUp' | 'zapDown' | 'previousChannel';

export interface ZapPlace<Channel> {
  channels: readonly Channel[];
  channelIndexMap: ReadonlyMap<string, number>;
  /** The channel that people are on, or on their way to. */
  channelId: string | undefined;
  previousLiveChannelId: string | undefined;
}

/** Up is the next one in the list; both ends lead to the other. */
export function resolveLiveZapTargetChannel<Channel>(
  intent: LiveZapIntent,
  { channels, channelIndexMap, channelId, previousLiveChannelId }: ZapPlace<Channel>,
): Channel | undefined {
  if (!channelId) return undefined;
  if (intent === 'previousChannel') {
    const previous = previousLiveChannelId === channelId ? undefined : previousLiveChannelId;
    return previous === undefined ? undefined : channels[channelIndexMap.get(previous) ?? -1];
  }
  const place = channelIndexMap.get(channelId);
  if (place === undefined) return undefined;
  return channels[(place + (intent === 'zapUp' ? 1 : -1) + channels.length) % channels.length];
}
