import { useEffect, useState } from 'react';
import type { LibraryKey } from '../../library/libraryTypes';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import { movieToPlaybackStream } from '../../library/playback/movieToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { useIPTVLibraryAccess } from '../../state';
import { findPlaybackAlternatives } from './findPlaybackAlternatives';
import { type DrawerChannel, withoutLocked } from './liveDrawerRules';
import { playbackAlternativeIdentity } from './playbackAlternativeIdentity';

export interface PlaybackAlternativesInput {
  currentStream: PlaybackStream | null;
  channels: readonly DrawerChannel[];
  currentStreamIsChannel: boolean;
  isAdultUnlocked: boolean;
  lockedChannels: readonly LibraryKey[];
  /** The search goes through the provider's whole library: only a stream in trouble is worth it. */
  isWanted: boolean;
}

const NONE: readonly PlaybackStream[] = [];
const MOST_HITS = 100;

/** Other versions of what does not play. */
export function usePlaybackAlternatives(input: PlaybackAlternativesInput): readonly PlaybackStream[] {
  const { currentStream, channels, currentStreamIsChannel, isAdultUnlocked, lockedChannels, isWanted } =
    input;
  const { queryLiveChannels, queryMovies } = useIPTVLibraryAccess();
  const [alternatives, setAlternatives] = useState(NONE);

  useEffect(() => {
    setAlternatives(NONE);
    const identity = playbackAlternativeIdentity(currentStream?.name);
    // What a channel shows now is no version of what it has shown.
    if (!isWanted || !currentStream || !identity || getCatchupChannelId(currentStream)) return;
    const { providerId, type } = currentStream;
    // The identity lacks the signs between the words, which the names in the library have.
    const search = identity
      .split(' ')
      .reduce((longest, word) => (word.length > longest.length ? word : longest));
    const query = { providerId, search, includeAdult: isAdultUnlocked, limit: MOST_HITS };
    const find = async (): Promise<PlaybackStream[]> => {
      if (type === 'live' || currentStreamIsChannel) {
        const hits = await queryLiveChannels(query).catch(() => []);
        return withoutLocked([...hits, ...channels], lockedChannels).map(channelToPlaybackStream);
      }
      return type === 'series' ? [] : (await queryMovies(query).catch(() => [])).map(movieToPlaybackStream);
    };
    let isCurrent = true;
    find().then((candidates) => {
      if (isCurrent) setAlternatives(findPlaybackAlternatives(currentStream, candidates));
    });
    return () => {
      isCurrent = false;
    };
  }, [
    currentStream,
    channels,
    currentStreamIsChannel,
    isAdultUnlocked,
    lockedChannels,
    isWanted,
    queryLiveChannels,
    queryMovies,
  ]);
  return alternatives;
}
