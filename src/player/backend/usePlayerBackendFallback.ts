import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { TranslationKey } from '../../core/i18n/resources';
import { logger } from '../../core/logging/logger';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { clock } from '../../native/clock';
import {
  getAndroidNativeFallbackNoticeKey,
  shouldFallbackAndroidNativePlaybackToVlPlayerKit,
} from './androidNativeErrors';
import type { PlayerEngineOption } from './resolveActiveBackendSelection';
import { describeUnplayableFormat } from './unplayableFormats';

export const ANDROID_NATIVE_FIRST_FRAME_TIMEOUT_MS = 8000;

/** Errors of one stream without progress in between. */
export interface NativePlaybackErrors {
  key: string;
  count: number;
}

export interface BackendFallbackInput {
  currentStream: PlaybackStream | null;
  platformOS: string;
  effectivePlayer: PlayerType;
  playerEngineOptions: readonly PlayerEngineOption[];
  /** The surface should be playing and has not shown a picture yet. */
  awaitsFirstFrame: boolean;
  canSeek: boolean;
  pendingSeekTime: number | undefined;
  /** The session forgets them when the stream plays on, and with each new stream. */
  androidNativePlaybackErrorRef: RefObject<NativePlaybackErrors>;
  /** Starts the stream again where it is, on this player, for the rest of the session. */
  restartWithTransientPlayerType(type: PlayerType): void;
  scheduleReconnect(message: string): void;
  setPlaybackFailed(): void;
  /** As the player said it; the session words it for people. */
  showPlaybackError(message: string): void;
  showPlayerNotice(text: string): void;
  t(key: TranslationKey): string;
}

/** Moves a stream that the system player cannot play to the player kit, and sorts all other errors. */
export function usePlayerBackendFallback(input: BackendFallbackInput) {
  const { currentStream, effectivePlayer, canSeek, pendingSeekTime } = input;
  const { id = '', url = '', name = '' } = currentStream ?? {};
  const canMove =
    effectivePlayer === 'native' && input.playerEngineOptions.some((option) => option.id === 'vlplayer');

  function moveToKit(noticeKey: TranslationKey, log: string, detail: string): void {
    input.restartWithTransientPlayerType('vlplayer');
    input.showPlayerNotice(input.t(noticeKey));
    logger.warn(log, detail);
  }

  const onNoFirstFrame = useEffectEvent(() =>
    moveToKit(
      'player.nativeFirstFrameFallback',
      '[PlayerScreen] ExoPlayer did not render a first video frame, falling back to VLPlayerKit:',
      name || id,
    ),
  );
  const isWaiting = input.awaitsFirstFrame && canMove && id !== '';
  // biome-ignore lint/correctness/useExhaustiveDependencies: what starts the wait anew
  useEffect(
    () =>
      isWaiting ? clock.setTimer(() => onNoFirstFrame(), ANDROID_NATIVE_FIRST_FRAME_TIMEOUT_MS) : undefined,
    [isWaiting, id, name, canSeek, pendingSeekTime],
  );

  function countNativeError(): number {
    if (effectivePlayer !== 'native') return 0;
    const errors = input.androidNativePlaybackErrorRef;
    const key = `${id}:${url}`;
    errors.current = { key, count: errors.current.key === key ? errors.current.count + 1 : 1 };
    return errors.current.count;
  }

  function handlePlaybackError(message: string): void {
    const error = message || 'Playback error';
    const nativeErrorCount = countNativeError();
    const { platformOS } = input;
    const facts = { platformOS, effectivePlayer, vlplayerAvailable: canMove, message, nativeErrorCount };
    const unplayable = describeUnplayableFormat(message);
    if (shouldFallbackAndroidNativePlaybackToVlPlayerKit(facts)) {
      const log = '[PlayerScreen] ExoPlayer playback failed, falling back to VLPlayerKit:';
      moveToKit(getAndroidNativeFallbackNoticeKey(message), log, error);
    } else if (unplayable) {
      input.showPlaybackError(unplayable.message);
      input.setPlaybackFailed();
      logger.warn(unplayable.log, unplayable.detail);
    } else {
      input.scheduleReconnect(error);
    }
  }

  return { handlePlaybackError };
}
