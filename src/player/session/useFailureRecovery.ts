import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { useIPTVParental, useIPTVPlayback } from '../../state';
import { usePlaybackAlternatives } from '../live/usePlaybackAlternatives';
import { isDeadAddressError, type PlaybackError } from '../watch/playbackErrors';
import type { PlaybackReconnect } from '../watch/usePlaybackReconnect';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';
import { useRenewedStream } from './useRenewedStream';

interface FailureRecoveryInput {
  state: Pick<
    PlaybackState,
    'isPaused' | 'setPlaybackErrorMessage' | 'setPlaybackSurfaceActive' | 'setRecordingPart'
  >;
  played: Pick<PlayedStream, 'currentStream' | 'channels' | 'currentStreamIsChannel' | 'rememberLiveChannel'>;
  reconnect: Pick<PlaybackReconnect, 'playbackStatus' | 'setPlaybackFailed' | 'retryNow'>;
  awaitsFirstFrame: boolean;
  restartWithTransientPlayerType(type: null): void;
  showPlaybackError(error: PlaybackError): void;
  showOverlayWithActivity(): void;
}

/** What people can do about a stream that does not play: try again, or take another version of it. */
export function useFailureRecovery(input: FailureRecoveryInput) {
  const { state, played, reconnect } = input;
  const { currentStream, channels, currentStreamIsChannel } = played;
  const { playbackError, playbackFailure, clearPlaybackError, retryStream, playStream } = useIPTVPlayback();
  const { isAdultUnlocked, lockedChannels } = useIPTVParental();
  const { playbackStatus } = reconnect;
  const isInTrouble = playbackStatus === 'reconnecting' || playbackStatus === 'failed';
  const alternatives = usePlaybackAlternatives({
    currentStream,
    channels,
    currentStreamIsChannel,
    isAdultUnlocked,
    lockedChannels,
    isWanted: isInTrouble,
  });
  const { renewedStream, noteError } = useRenewedStream({
    currentStream,
    isInTrouble,
    awaitsFirstFrame: input.awaitsFirstFrame,
    play: playRenewed,
  });

  function playRenewed(stream: PlaybackStream): void {
    state.setRecordingPart(null);
    // The errors of the old address may have moved it to another player.
    input.restartWithTransientPlayerType(null);
    playStream(stream);
  }

  // The portal gave no address to play. Of a renewal people know nothing: they read why the stream has ended.
  const lostBy = useRef<PlaybackError>('');
  const failUnresolved = useEffectEvent((error: PlaybackError) => {
    input.showPlaybackError(lostBy.current || error);
    reconnect.setPlaybackFailed();
    clearPlaybackError();
  });
  useEffect(() => {
    if (playbackError) failUnresolved(playbackFailure ?? playbackError);
  }, [playbackError, playbackFailure]);

  const needsLink = currentStream?.playbackLocator?.source === 'stalker-api';
  function tryAgain(lostLink: PlaybackError = ''): void {
    lostBy.current = lostLink;
    state.setPlaybackErrorMessage(null);
    state.setPlaybackSurfaceActive(true);
    reconnect.retryNow();
    if (needsLink) retryStream(lostLink !== '');
  }

  /** Only what has played gets another link by itself, and that one only once it has played as well. */
  const playedUrl = useRef('');
  const [ended, setEnded] = useState<{ url: string; error: PlaybackError }>({ url: '', error: '' });
  const renewLink = useEffectEvent(() => {
    setEnded({ url: '', error: '' });
    if (ended.url === currentStream?.url) tryAgain(ended.error);
  });
  const { isPaused } = state;
  useEffect(() => {
    if (ended.url && !isPaused) renewLink();
  }, [ended, isPaused]);

  return {
    alternatives,
    noteError,
    noteFirstFrame(): void {
      playedUrl.current = currentStream?.url ?? '';
    },
    /** The links of portals live for seconds: whether the error only says that this one has ended. */
    replacesLink(error: PlaybackError): boolean {
      const url = currentStream?.url;
      if (!needsLink || !url || playedUrl.current !== url || !isDeadAddressError(error)) return false;
      playedUrl.current = '';
      setEnded({ url, error });
      return true;
    },
    handleRetryPlayback(): void {
      if (!needsLink && !currentStream?.url) return;
      if (renewedStream) playRenewed(renewedStream);
      else tryAgain();
      input.showOverlayWithActivity();
    },
    selectAlternative(id: string): void {
      const alternative = alternatives.find((stream) => stream.id === id);
      if (!alternative) return;
      const channel = alternative.type === 'live' && channels.find((other) => other.id === id);
      if (channel) played.rememberLiveChannel(channel);
      state.setPlaybackErrorMessage(null);
      playStream(alternative);
    },
  };
}
