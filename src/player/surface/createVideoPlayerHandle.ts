/*
 * Builds the commands of the mounted player from a few parts its host supplies. Stopping works on
 * the host's state and on the surface, while views and seeking go to the surface alone. Chapters
 * and direct picture-in-picture go to the player kit, once the flags fixed at building time allow
 * it.
 */
import { logger } from '../../core/logging/logger';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { NativeStopScope } from '../external/runVideoPlayerNativeStopTeardown';
import {
  buildVLPlayerKitPictureInPictureBlockedResult,
  getVLPlayerKitState,
  selectVLPlayerKitChapter,
  startVLPlayerKitPictureInPicture,
  stopVLPlayerKitPictureInPicture,
} from './playerKitCalls';
import type { VideoPlayerHandle } from './VideoPlayerHandle';
import type { VideoSurfaceHandle } from './VideoSurfaceHandle';

/**
 * The functions are called anew for each command; the other three are values from the render that
 * built the handle.
 */
interface VideoPlayerParts {
  getSurface(): VideoSurfaceHandle | null;
  effectivePlayer: PlayerType;
  hasSource: boolean;
  canSelectChapters: boolean;
  markStopped(): void;
  releasePlayers(scope?: NativeStopScope): Promise<void>;
}

export function createVideoPlayerHandle(parts: VideoPlayerParts): VideoPlayerHandle {
  const { getSurface, effectivePlayer } = parts;

  // The mark is a state update that takes effect with a later render, so the surface is also told
  // directly and goes quiet at once. True comes back even with no surface mounted.
  function stop(isMarked = true): true {
    if (isMarked) parts.markStopped();
    getSurface()?.stop();
    return true;
  }

  /** Whether the surface got there; nothing when it has no such view. */
  const present = (view: 'enterPictureInPictureMode' | 'presentFullscreenPlayer') =>
    getSurface()
      ?.[view]?.()
      ?.then(
        () => true,
        (error) => {
          logger.warn(`[VideoPlayer] ${view} failed`, error);
          return false;
        },
      );
  // Tells whether a request was begun, not how it ended. A later rejection is already handled in
  // `present`.
  const beginFullscreen = () => present('presentFullscreenPlayer') !== undefined;

  return {
    stop,
    async stopAsync(isMarked, scope) {
      // An undefined `isMarked` takes the default of `stop`, so a plain `stopAsync()` marks too.
      stop(isMarked);
      await parts.releasePlayers(scope);
      return true;
    },
    // The surface counts in seconds: 90000 becomes 90.
    seek: (positionMs) => getSurface()?.seek?.(positionMs / 1000),
    selectChapter: async (index) => parts.canSelectChapters && selectVLPlayerKitChapter(index),
    enterPictureInPicture: () => present('enterPictureInPictureMode') !== undefined,
    enterPictureInPictureAsync: async () => (await present('enterPictureInPictureMode')) ?? false,
    presentFullscreenPlayer: beginFullscreen,
    presentFullscreenPlayerAsync: async () => (await present('presentFullscreenPlayer')) ?? false,
    // The device has no picker of external screens.
    presentExternalPlaybackPicker: beginFullscreen,
    // Resolves as soon as fullscreen is asked for, unlike `presentFullscreenPlayerAsync`, which
    // waits for the outcome.
    presentExternalPlaybackPickerAsync: async () => beginFullscreen(),
    async startDirectPictureInPicturePreview() {
      // The player is checked before the source, so with both wrong the reason names the player.
      if (effectivePlayer !== 'vlplayer')
        return buildVLPlayerKitPictureInPictureBlockedResult('vlplayerkit-pip-vlplayer-required');
      if (!parts.hasSource)
        return buildVLPlayerKitPictureInPictureBlockedResult('vlplayerkit-source-unavailable');
      return startVLPlayerKitPictureInPicture();
    },
    stopDirectPictureInPicturePreview: stopVLPlayerKitPictureInPicture,
    getDirectPictureInPictureState: getVLPlayerKitState,
  };
}
