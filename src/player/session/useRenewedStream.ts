import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { clock } from '../../native/clock';
import { useEntrySources, useIPTVLibraryAccess, useIPTVProfiles } from '../../state';
import { findRenewedStream } from '../watch/findRenewedStream';
import { isRefusedPlaybackError } from '../watch/playbackErrors';

/** Later it would begin in front of nobody. */
const AWAITED_MS = 600_000;

interface RenewedStreamInput {
  currentStream: PlaybackStream | null;
  /** It does not play. */
  isInTrouble: boolean;
  play(stream: PlaybackStream): void;
}

/**
 * Looks for another address of what does not play: many playlists have new ones each night. What was refused plays there
 * by itself, as soon as the library has it.
 */
export function useRenewedStream({ currentStream, isInTrouble, play }: RenewedStreamInput) {
  const sources = useEntrySources();
  const { catalogRevision } = useIPTVLibraryAccess();
  const { currentProfile, renewPlaylist } = useIPTVProfiles();
  const [renewedStream, setRenewedStream] = useState<PlaybackStream | null>(null);
  const refusedAt = useRef(Number.NEGATIVE_INFINITY);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new catalogue has new addresses
  useEffect(() => {
    setRenewedStream(null);
    if (!isInTrouble || !currentStream) return;
    let isCurrent = true;
    findRenewedStream(currentStream, sources).then(
      (stream) => isCurrent && setRenewedStream(stream),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [isInTrouble, currentStream, sources, catalogRevision]);

  const playAwaited = useEffectEvent((stream: PlaybackStream) => {
    if (clock.monotonicNow() - refusedAt.current < AWAITED_MS) play(stream);
  });
  useEffect(() => {
    if (renewedStream) playAwaited(renewedStream);
  }, [renewedStream]);

  return {
    renewedStream,
    noteError(message: string): void {
      const providerId = currentStream?.providerId ?? currentProfile?.id;
      if (!providerId || !isRefusedPlaybackError(message)) return;
      refusedAt.current = clock.monotonicNow();
      void renewPlaylist(providerId);
    },
  };
}
