import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Draft } from '../../library/collections/normalizeCollectionItem';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryKey } from '../../library/libraryTypes';
import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { clock } from '../../native/clock';
import { useIPTVCollections, useIPTVLibraryAccess, useIPTVProfiles } from '../../state';
import {
  derivePlayerPlaybackEntry,
  getPlaybackPlaceKey,
  type PlaybackEntryInput,
} from './derivePlayerPlaybackEntry';

/** Where a stream is to go on, until it is there. */
export interface ResumeSeek {
  streamId: string;
  /** Milliseconds. */
  position: number;
  seekIssuedAt?: number;
}

export interface PlaybackEntryControllerInput
  extends Pick<PlaybackEntryInput, 'currentChannel' | 'returnTab' | 'routeTitle'> {
  currentStream: PlaybackStream | null;
  /** The player is shown, large or small. */
  isFocused: boolean;
  /** They are stopped before anybody sees them. */
  lockedChannels?: readonly string[];
  /** Whatever belongs to the stream before goes. */
  onEntryStart(): void;
  onEntryReady(entry: { streamId: string; resumePosition: number | undefined }): void;
}

/** The stream first: the screens below follow what is watched, and would hold its picture up. */
const NOTED_AFTER_MS = 1000;

/** Notes each stream that begins, and where it goes on. */
export function usePlayerPlaybackEntryController(input: PlaybackEntryControllerInput) {
  const { currentStream, isFocused } = input;
  const { addRecentlyWatched } = useIPTVCollections();
  const { getMovieById, getSeriesById } = useIPTVLibraryAccess();
  const { currentProfile } = useIPTVProfiles();
  const initialResumeSeekRef = useRef<ResumeSeek | null>(null);
  const enteredStreamId = useRef('');
  const noteLatestEntry = useRef(() => {});
  const [place, setPlace] = useState<{ streamId: string; key: LibraryKey | undefined }>();

  /** The library knows more of a film than who started it. */
  async function enrich(entry: Draft<RecentlyWatchedItem>, stream: PlaybackStream): Promise<void> {
    const { providerId } = stream;
    const title =
      entry.type === 'vod'
        ? await getMovieById(stream.id, providerId)
        : entry.type === 'series'
          ? await getSeriesById(entry.seriesId || stream.id, providerId)
          : null;
    if (!title) return;
    await addRecentlyWatched({
      ...entry,
      // People may have gone on meanwhile, and the place has been saved since.
      position: undefined,
      duration: undefined,
      // Earlier versions called the series like the episode.
      name: entry.type === 'series' ? title.name : entry.name,
      providerId: entry.providerId || title.providerId,
      providerName: entry.providerName || title.providerName,
      icon: entry.icon || title.cover,
      isAdult: entry.isAdult || title.isAdult,
    });
  }

  const enter = useEffectEvent((stream: PlaybackStream) => {
    input.onEntryStart();
    const { resumePosition, baseRecentlyWatchedItem: entry } = derivePlayerPlaybackEntry({
      ...input,
      currentStream: stream,
      nowMs: clock.now(),
    });
    setPlace({ streamId: stream.id, key: getPlaybackPlaceKey(entry, currentProfile?.id) });
    initialResumeSeekRef.current =
      resumePosition === undefined ? null : { streamId: stream.id, position: resumePosition };
    let isNoted = input.lockedChannels?.includes(getCatchupChannelId(stream) ?? stream.id);
    const note = () => {
      if (isNoted) return;
      isNoted = true;
      // It may be in no library, and what cannot be stored has been logged.
      Promise.all([addRecentlyWatched(entry), enrich(entry, stream)]).catch(() => {});
    };
    noteLatestEntry.current = note;
    clock.setTimer(note, NOTED_AFTER_MS);
    input.onEntryReady({ streamId: stream.id, resumePosition });
  });

  useEffect(() => {
    const streamId = isFocused ? (currentStream?.id ?? '') : '';
    if (streamId === enteredStreamId.current) return;
    enteredStreamId.current = streamId;
    initialResumeSeekRef.current = null;
    // Another address of the same stream is no new entry; shown again it is one.
    if (currentStream && streamId) enter(currentStream);
  }, [currentStream, isFocused]);
  return {
    initialResumeSeekRef,
    /** Under which the place in this stream is saved, and in no other. */
    placeKey: place?.streamId === currentStream?.id ? place?.key : undefined,
    /** Before a place in it is saved that is the last one: it would find no entry, or one that begins anew later. */
    noteEntry: () => noteLatestEntry.current(),
  };
}
