import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { TranslationKey } from '../../core/i18n/resources';
import { logger } from '../../core/logging/logger';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { clock } from '../../native/clock';
import { describeFailure } from '../../native/media/mediaFailures';
import { failureOf, type PlaybackError } from '../watch/playbackErrors';
import {
  getAndroidNativeFallbackNoticeKey,
  shouldFallbackAndroidNativePlaybackToVlPlayerKit,
} from './androidNativeErrors';
import { shouldFallbackVlPlayerNoDataToNative } from './appleNativeFallback';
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
  /** The choice for this session of playing. */
  transientPlayerType: PlayerType | null;
  /** An iPhone's own player is there, which people cannot choose. */
  hasAppleSurface: boolean;
  /** The surface should be playing and has not shown a picture yet. */
  awaitsFirstFrame: boolean;
  /** Another one for each surface. */
  firstFrameKey?: string;
  canSeek: boolean;
  pendingSeekTime: number | undefined;
  /** The session forgets them when the stream plays on, and with each new stream. */
  androidNativePlaybackErrorRef: RefObject<NativePlaybackErrors>;
  /** Starts the stream again where it is, on this player, for the rest of the session. */
  restartWithTransientPlayerType(type: PlayerType): void;
  scheduleReconnect(error: PlaybackError): void;
  setPlaybackFailed(): void;
  /** The session words it for people. */
  showPlaybackError(error: PlaybackError): void;
  showPlayerNotice(text: string): void;
  t(key: TranslationKey): string;
}

/** Moves a stream that one player cannot play to the other one, and sorts all other errors. */
export function usePlayerBackendFallback(input: BackendFallbackInput) {
  const { currentStream, effectivePlayer, transientPlayerType, canSeek, pendingSeekTime, platformOS } = input;
  const { id = '', url = '', name = '' } = currentStream ?? {};
  const canMove =
    platformOS === 'android' &&
    effectivePlayer === 'native' &&
    input.playerEngineOptions.some((option) => option.id === 'vlplayer');

  function moveTo(type: PlayerType, noticeKey: TranslationKey, log: string, detail: string): void {
    input.restartWithTransientPlayerType(type);
    input.showPlayerNotice(input.t(noticeKey));
    logger.warn(log, detail);
  }

  const onNoFirstFrame = useEffectEvent(() =>
    moveTo(
      'vlplayer',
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
    [isWaiting, input.firstFrameKey, id, name, canSeek, pendingSeekTime],
  );

  function countNativeError(): number {
    if (effectivePlayer !== 'native') return 0;
    const errors = input.androidNativePlaybackErrorRef;
    const key = `${id}:${url}`;
    errors.current = { key, count: errors.current.key === key ? errors.current.count + 1 : 1 };
    return errors.current.count;
  }

  function handlePlaybackError(error: PlaybackError): void {
    const message = describeFailure(failureOf(error)) || 'Playback error';
    const nativeErrorCount = countNativeError();
    const facts = {
      platformOS,
      effectivePlayer,
      vlplayerAvailable: canMove,
      message: error,
      nativeErrorCount,
    };
    const unplayable = describeUnplayableFormat(message);
    // Back on the kit for this session, the stream has been on the iPhone's own player already.
    const nativeAvailable = input.hasAppleSurface && transientPlayerType !== 'vlplayer';
    if (shouldFallbackVlPlayerNoDataToNative({ ...facts, nativeAvailable })) {
      const log = '[PlayerScreen] VLPlayer produced no audio/video data, falling back to Apple Native:';
      moveTo('native', 'player.vlplayerNoDataFallback', log, message);
    } else if (shouldFallbackAndroidNativePlaybackToVlPlayerKit(facts)) {
      const log = '[PlayerScreen] ExoPlayer playback failed, falling back to VLPlayerKit:';
      moveTo('vlplayer', getAndroidNativeFallbackNoticeKey(error), log, message);
    } else if (!unplayable) {
      input.scheduleReconnect(error || message);
    } else if (transientPlayerType === 'native' && message.startsWith('AppleNativeUnsupported:')) {
      moveTo('vlplayer', 'player.airplayPrepareFailed', unplayable.log, unplayable.detail);
    } else {
      input.showPlaybackError(unplayable.message);
      input.setPlaybackFailed();
      logger.warn(unplayable.log, unplayable.detail);
    }
  }

  return { handlePlaybackError };
}
