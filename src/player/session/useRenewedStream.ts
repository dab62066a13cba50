import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { clock } from '../../native/clock';
import { useEntrySources, useIPTVLibraryAccess, useIPTVProfiles } from '../../state';
import { findRenewedStream } from '../watch/findRenewedStream';
import { isLostAddressError, type PlaybackError } from '../watch/playbackErrors';

/** Later it would begin in front of nobody. */
const AWAITED_MS = 600_000;

interface RenewedStreamInput {
  currentStream: PlaybackStream | null;
  /** It does not play. */
  isInTrouble: boolean;
  /** Perhaps on another player, which tries the same address for half a minute. */
  awaitsFirstFrame: boolean;
  play(stream: PlaybackStream): void;
}

/**
 * Looks for another address of what does not play: many playlists have new ones each night, and providers move.
 * What has lost its address plays at the new one by itself, as soon as the library has it.
 */
export function useRenewedStream(input: RenewedStreamInput) {
  const { currentStream, play } = input;
  const sources = useEntrySources();
  const { catalogRevision } = useIPTVLibraryAccess();
  const { currentProfile, renewPlaylist } = useIPTVProfiles();
  const [renewedStream, setRenewedStream] = useState<PlaybackStream | null>(null);
  const lostAt = useRef(Number.NEGATIVE_INFINITY);
  const [lostUrl, setLostUrl] = useState('');
  const isInTrouble = input.isInTrouble || (input.awaitsFirstFrame && currentStream?.url === lostUrl);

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
    if (clock.monotonicNow() - lostAt.current < AWAITED_MS) play(stream);
  });
  useEffect(() => {
    if (renewedStream) playAwaited(renewedStream);
  }, [renewedStream]);

  return {
    renewedStream,
    noteError(error: PlaybackError, hasPlayed: boolean): void {
      const providerId = currentStream?.providerId ?? currentProfile?.id;
      if (!providerId || !isLostAddressError(error, hasPlayed)) return;
      lostAt.current = clock.monotonicNow();
      setLostUrl(currentStream?.url ?? '');
      void renewPlaylist(providerId);
    },
  };
}
