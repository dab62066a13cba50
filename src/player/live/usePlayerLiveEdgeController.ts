/*
 * Offers the way from a recording back to the live stream of its channel. The channel id comes
 * from the current stream and is looked up in the channel list; finding it decides whether the
 * return is offered. The handler then swaps the streams and tells people what happened.
 */
import type { RefObject } from 'react';
import type { TranslationKey } from '../../core/i18n/resources';
import type { LibraryChannel } from '../../library/libraryTypes';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { VideoPlayerHandle } from '../surface/VideoPlayerHandle';

export interface LiveEdgeInput {
  channels: readonly LibraryChannel[];
  channelIndexMap: ReadonlyMap<string, number>;
  currentStream: PlaybackStream | null;
  videoPlayerRef: RefObject<VideoPlayerHandle | null>;
  playStream(stream: PlaybackStream): boolean;
  showChannelSwitchBriefly(): void;
  showPlayerNotice(text: string): void;
  t(key: TranslationKey): string;
}

/** Leads from a past programme back to what its channel shows now. */
export function usePlayerLiveEdgeController(input: LiveEdgeInput) {
  const { channels, channelIndexMap, currentStream, t, showPlayerNotice } = input;
  const channelId = currentStream ? getCatchupChannelId(currentStream) : undefined;
  // The map must be built from this same list. A missing id becomes index -1, which reads as
  // undefined and not as the last channel.
  const channel = channelId === undefined ? undefined : channels[channelIndexMap.get(channelId) ?? -1];
  return {
    canReturnToLiveEdge: channel !== undefined,
    handleReturnToLiveEdge(): void {
      // Without a recording there is nothing to return from, so it stays silent; a recording whose
      // channel is not listed gets a notice instead.
      if (channelId === undefined) return;
      if (!channel) {
        showPlayerNotice(t('player.liveEdgeUnavailable'));
        return;
      }
      // The recording is stopped before the live stream is started. The ref may be null, and then
      // only the start happens.
      input.videoPlayerRef.current?.stop();
      input.playStream(channelToPlaybackStream(channel));
      showPlayerNotice(t('player.liveEdgeReturned'));
      input.showChannelSwitchBriefly();
    },
  };
}
