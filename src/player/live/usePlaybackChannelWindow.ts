import { useEffect, useMemo, useState } from 'react';
import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { useIPTVLibraryAccess, useIPTVParental } from '../../state';
import { type DrawerChannel, withoutLocked } from './liveDrawerRules';

export const PLAYBACK_CHANNEL_WINDOW_LIMIT = 500;

interface ChannelWindow {
  /** The id that they were read for. */
  lookupId?: string;
  channels: readonly DrawerChannel[];
  currentChannel: DrawerChannel | null;
}

const EMPTY: ChannelWindow = { channels: [], currentChannel: null };

/** The channel that a stream is of; nothing for films and episodes. */
export function resolvePlaybackChannelLookupId(stream: PlaybackStream | null): string | undefined {
  if (!stream?.id) return undefined;
  const catchupChannelId = getCatchupChannelId(stream);
  if (catchupChannelId || stream.type !== 'live') return catchupChannelId;
  return stream.providerItemId?.trim() || stream.id;
}

/**
 * The channels around the one that plays: its category, which the keys walk through and the drawer shows. A protected
 * one would end the player, as nobody is asked for a PIN there.
 */
export function usePlaybackChannelWindow(currentStream: PlaybackStream | null) {
  const { getChannelById, queryLiveChannels, catalogRevision } = useIPTVLibraryAccess();
  const { isAdultUnlocked, lockedChannels } = useIPTVParental();
  const [{ channels, currentChannel: found, lookupId: foundFor }, setWindow] = useState(EMPTY);
  const lookupId = resolvePlaybackChannelLookupId(currentStream);
  const providerId = currentStream?.providerId;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new catalogue has other channels, or new addresses for them
  useEffect(() => {
    if (!lookupId) return setWindow(EMPTY);
    let isCurrent = true;
    const read = async (): Promise<ChannelWindow> => {
      const channel = await getChannelById(lookupId, providerId);
      if (!channel) return EMPTY;
      const category = await queryLiveChannels({
        providerId: channel.providerId,
        categoryId: channel.categoryId,
        includeAdult: isAdultUnlocked,
        limit: PLAYBACK_CHANNEL_WINDOW_LIMIT,
      });
      const neighbours = withoutLocked(category, lockedChannels);
      const isAmong = neighbours.some(({ id }) => id === channel.id);
      return { channels: isAmong ? neighbours : [channel, ...neighbours], currentChannel: channel, lookupId };
    };
    read().then(
      (window) => isCurrent && setWindow(window),
      // What was read before still serves.
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [
    lookupId,
    providerId,
    getChannelById,
    queryLiveChannels,
    catalogRevision,
    isAdultUnlocked,
    lockedChannels,
  ]);

  const channelIndexMap = useMemo(
    () => new Map(channels.map(({ id }, index) => [id, index] as const)),
    [channels],
  );
  const streamId = currentStream ? (getCatchupChannelId(currentStream) ?? currentStream.id) : undefined;
  // A playlist that is read anew may give the channel another id while it plays.
  const hasMoved = !channelIndexMap.has(streamId ?? '') && foundFor === lookupId;
  const playingId = (hasMoved && found?.id) || streamId;
  // A neighbour is known before the library has answered.
  const place = channelIndexMap.get(playingId ?? '') ?? channelIndexMap.get(found?.id ?? '');
  return {
    /** Of the channel, also while a recording of it plays. */
    playingId,
    channels,
    channelIndexMap,
    currentChannel: channels[place ?? -1] ?? null,
    currentChannelNumber: (place ?? -1) + 1,
  };
}
