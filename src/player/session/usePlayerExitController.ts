import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { rememberTvPlayerEntry } from '../../browse/playerReturn';
import { isTV } from '../../core/device/runtimePlatform';
import { logger } from '../../core/logging/logger';
import type { HomeReturnParams } from '../../core/routeParams';
import { clock } from '../../native/clock';
import { useNavigation } from '../../ui/ui';
import type { VideoPlayerHandle } from '../surface/VideoPlayerHandle';
import { type BackReturnState, shouldReturnPlayerBackToPreviousRoute } from './playerReturnState';

/** One press reaches the player on several ways, and keys repeat. */
const EXIT_REPEAT_GUARD_MS = 350;

type Destination = 'previous' | HomeReturnParams;

export interface PlayerExitInput {
  /** The player fills the screen. */
  isFocused: boolean;
  /** The playback goes on elsewhere when people leave the player. */
  preservePlaybackOnExit: boolean;
  /** The route lets itself be removed now. */
  routeRemovalAllowed: boolean;
  videoPlayerRef: RefObject<VideoPlayerHandle | null>;
  getReturn(): BackReturnState;
  onFocus(): void;
  onMinimize(): void;
  savePosition(): void;
  endPlayback(): void;
}

/** The ways out of the player: leaving it, and letting it go on in a corner. */
export function usePlayerExitController(input: PlayerExitInput) {
  const { isFocused, routeRemovalAllowed } = input;
  const navigation = useNavigation();
  /** Where the player gives way to, until it has: back may come before the player knows that it was opened. */
  const [destination, setDestination] = useState<Destination | null>(null);
  const lastExitAt = useRef(0);
  const isLeaving = useRef(false);

  function go(to: Destination): void {
    if (to === 'previous') navigation.goBack();
    else navigation.popTo('Home', to);
  }

  function leave(isMinimizing: boolean): void {
    const now = clock.now();
    if (isLeaving.current || now - lastExitAt.current < EXIT_REPEAT_GUARD_MS) return;
    lastExitAt.current = now;
    isLeaving.current = true;

    const { channelId, categoryId, params } = input.getReturn();
    // Live television may have a category that is called like the film's.
    if (isTV && channelId) rememberTvPlayerEntry({ categoryId, channelId });
    const to = shouldReturnPlayerBackToPreviousRoute(navigation) ? 'previous' : params;
    const player = input.videoPlayerRef.current;
    const keepsPlaying = isMinimizing || input.preservePlaybackOnExit;
    if (keepsPlaying) input.onMinimize();
    else input.endPlayback();

    // The route is held on TV until it has heard of the permission.
    if (isTV) setDestination(to);
    else go(to);
    const end = () => {
      isLeaving.current = false;
    };
    if (keepsPlaying || !player) end();
    else
      player
        .stopAsync()
        .catch((error) => logger.warn('[PlayerScreen] Player exit teardown failed:', error))
        .finally(end);
  }

  const goWhenReleased = useEffectEvent(go);
  useEffect(() => {
    if (!destination || !routeRemovalAllowed) return;
    goWhenReleased(destination);
    setDestination(null);
  }, [destination, routeRemovalAllowed]);

  const enter = useEffectEvent(() => {
    lastExitAt.current = 0;
    input.onFocus();
  });
  const savePosition = useEffectEvent(() => input.savePosition());
  useEffect(() => {
    if (!isFocused) return;
    enter();
    return () => savePosition();
  }, [isFocused]);

  return {
    allowPlayerRemove: destination !== null,
    leavePlayer: () => leave(false),
    minimizePlayer: () => leave(true),
  };
}
