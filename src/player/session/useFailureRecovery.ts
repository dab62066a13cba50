import { useEffect, useEffectEvent } from 'react';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { useIPTVParental, useIPTVPlayback } from '../../state';
import { usePlaybackAlternatives } from '../live/usePlaybackAlternatives';
import type { PlaybackReconnect } from '../watch/usePlaybackReconnect';
import type { PlaybackState } from './usePlaybackState';
import type { PlayedStream } from './usePlayedStream';
import { useRenewedStream } from './useRenewedStream';

interface FailureRecoveryInput {
  state: Pick<PlaybackState, 'setPlaybackErrorMessage' | 'setPlaybackSurfaceActive' | 'setRecordingPart'>;
  played: Pick<PlayedStream, 'currentStream' | 'channels' | 'currentStreamIsChannel' | 'rememberLiveChannel'>;
  reconnect: Pick<PlaybackReconnect, 'playbackStatus' | 'setPlaybackFailed' | 'retryNow'>;
  awaitsFirstFrame: boolean;
  restartWithTransientPlayerType(type: null): void;
  showPlaybackError(message: string): void;
  showOverlayWithActivity(): void;
}

/** What people can do about a stream that does not play: try again, or take another version of it. */
export function useFailureRecovery(input: FailureRecoveryInput) {
  const { state, played, reconnect } = input;
  const { currentStream, channels, currentStreamIsChannel } = played;
  const { playbackError, clearPlaybackError, retryStream, playStream } = useIPTVPlayback();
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

  // The portal gave no address to play.
  const failUnresolved = useEffectEvent((error: string) => {
    input.showPlaybackError(error);
    reconnect.setPlaybackFailed();
    clearPlaybackError();
  });
  useEffect(() => {
    if (playbackError) failUnresolved(playbackError);
  }, [playbackError]);

  return {
    alternatives,
    noteError,
    handleRetryPlayback(): void {
      // The address of a portal plays once.
      const needsAddress = currentStream?.playbackLocator?.source === 'stalker-api';
      if (!needsAddress && !currentStream?.url) return;
      if (renewedStream) playRenewed(renewedStream);
      else {
        state.setPlaybackErrorMessage(null);
        state.setPlaybackSurfaceActive(true);
        reconnect.retryNow();
        if (needsAddress) retryStream();
      }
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
