/*
 * Turns presses for a neighbouring or previous channel into stream changes. A press counts from
 * the target still open, or else from the playing channel, and goes to a coordinator that calls
 * back with the target to show and the channel to play. A new list, a block on zapping and
 * unmounting all reset the coordinator; after a new list, an open target is requested again.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { LibraryChannel } from '../../library/libraryTypes';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { useNewest } from '../../tv/useNewest';
import { createLiveZapSourceCoordinator } from './createLiveZapSourceCoordinator';
import { type LiveZapIntent, resolveLiveZapTargetChannel } from './resolveLiveZapTargetChannel';

export interface LiveZappingInput {
  channels: readonly LibraryChannel[];
  channelIndexMap: ReadonlyMap<string, number>;
  playingId: string | undefined;
  isZappingBlocked: boolean;
  /** People come back to this one. */
  onLiveChannelSelected(channel: LibraryChannel): void;
  playStream(stream: PlaybackStream): boolean;
  showChannelSwitchBriefly(): void;
}

/** Switches to the neighbouring channels and to the one before. */
export function usePlayerLiveZappingController(input: LiveZappingInput) {
  const { channels, channelIndexMap, playingId, isZappingBlocked } = input;
  const newest = useNewest(input);
  const [logicalZapTarget, setLogicalZapTarget] = useState<LibraryChannel | null>(null);
  // The same target as in the state, but readable at once: a second press before the next render
  // must count from it.
  const newestTarget = useRef<LibraryChannel | null>(null);
  const previousLiveChannelIdRef = useRef<string>(undefined);
  const lastLiveChannelId = useRef<string>(undefined);

  // Created a single time, so open requests survive renders. Its callbacks must therefore read
  // newest.current, as values captured here would stay those of the first render.
  const [source] = useState(() => {
    const show = (channel: LibraryChannel | null) => {
      newestTarget.current = channel;
      setLogicalZapTarget(channel);
    };
    const zaps = createLiveZapSourceCoordinator<LibraryChannel>({
      onLogicalTarget(channel) {
        show(channel);
        newest.current.showChannelSwitchBriefly();
      },
      onSourceReplacement(channel) {
        const { isZappingBlocked, onLiveChannelSelected, playStream } = newest.current;
        // Checked again here because zapping may have been blocked since the press; false reports
        // that nothing was played.
        if (isZappingBlocked) return false;
        onLiveChannelSelected(channel);
        playStream(channelToPlaybackStream(channel));
        return true;
      },
    });
    const reset = () => {
      const left = zaps.reset();
      show(null);
      return left;
    };
    return { zaps, reset };
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list has other neighbours
  useEffect(() => {
    // The reset returns the target that was still open. If News 2 plays and News 3 was already
    // asked for, News 3 is looked up in the new list and requested anew; if the list lacks it, it
    // is dropped.
    const left = source.reset();
    if (!left || left.id === newest.current.playingId) return;
    // The list is read anew behind each press, and people may have pressed on meanwhile.
    const target = channels[channelIndexMap.get(left.id) ?? -1];
    if (target) source.zaps.request(target);
  }, [source, channels]);
  useEffect(() => {
    if (isZappingBlocked) source.reset();
  }, [source, isZappingBlocked]);
  // Unmounting resets just the coordinator and leaves the state alone.
  useEffect(() => () => void source.zaps.reset(), [source]);

  useEffect(() => {
    if (playingId === undefined || !channelIndexMap.has(playingId)) return;
    // The effect also runs when only the map changes. Without the comparison, a new list would
    // make the playing channel its own predecessor: after News 1 and News 2, the previous one must
    // stay News 1.
    if (lastLiveChannelId.current !== playingId) previousLiveChannelIdRef.current = lastLiveChannelId.current;
    lastLiveChannelId.current = playingId;
  }, [playingId, channelIndexMap]);

  return {
    /** Where people are zapping to, before it plays. */
    logicalZapTarget,
    previousLiveChannelIdRef,
    requestZap: useCallback(
      (intent: LiveZapIntent) => {
        // Read at the time of the press, so requestZap keeps its identity between renders and
        // still sees the current list.
        const { isZappingBlocked, playingId, channels, channelIndexMap } = newest.current;
        if (isZappingBlocked) return;
        const target = resolveLiveZapTargetChannel(intent, {
          channels,
          channelIndexMap,
          channelId: newestTarget.current?.id ?? playingId,
          previousLiveChannelId: previousLiveChannelIdRef.current,
        });
        if (target) source.zaps.request(target);
      },
      [source],
    ),
    confirmZapTarget: useCallback((streamId: string) => source.zaps.confirm(streamId), [source]),
  };
}
