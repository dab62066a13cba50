import type { ComponentType, Ref } from 'react';
import { nativeModule } from './nativeModules';
import type { VLPlayerKitError, VLPlayerKitMedia, VLPlayerKitProgress, VLPlayerKitTracks } from './playerKit';

type StartSession = (targetUrl: string, userAgent?: string) => Promise<unknown>;
type StartSessionWithOptions = (options: { targetUrl: string; userAgent: string | null }) => Promise<unknown>;

/** The transport-stream player of Apple phones. Any of its calls may be missing. */
export interface StrataTSPlayerProxyModule {
  stopAllNativePlayers?(): Promise<boolean>;
  /** Without a session: whichever plays. */
  stopNativePlaybackSession?(session: string | null): Promise<boolean>;
  startExternalPlaybackSession?: StartSession;
  startExternalPlaybackSessionWithOptions?: StartSessionWithOptions;
  startNativePlaybackSession?: StartSession;
  startNativePlaybackSessionWithOptions?: StartSessionWithOptions;
}

export interface StrataTSPlayerViewProps {
  /** Takes effect at once, whatever is drawn next. */
  ref?: Ref<{ setNativeProps(props: { paused: boolean }): void }>;
  streamUrl: string;
  userAgent?: string;
  paused?: boolean;
  lowLatencyLive?: boolean;
  /** Milliseconds. Each new value is one seek. */
  seekPosition?: number;
  /** Each new value stops playback. */
  stopPlaybackToken?: number;
  selectedAudioTrackId?: number;
  /** Null: off. */
  selectedTextTrackId?: number | null;
  style?: object;
  onTouchStart?(event: unknown): void;
  onStrataVideoLoad?(media: VLPlayerKitMedia): void;
  onStrataVideoError?(failure: VLPlayerKitError): void;
  onStrataProgress?(progress: VLPlayerKitProgress): void;
  onStrataTracksChanged?(tracks: VLPlayerKitTracks): void;
  onStrataFirstFrame?(): void;
  onStrataSurfaceTap?(event: unknown): void;
}

/** Whether the device's module takes one record or, as earlier ones did, two texts: it is started in one way. */
function startInOneWay(player: StrataTSPlayerProxyModule): StrataTSPlayerProxyModule {
  for (const name of ['startExternalPlaybackSession', 'startNativePlaybackSession'] as const) {
    const startEarlier = player[name];
    player[name] = async (targetUrl, userAgent) => {
      const options = { targetUrl, userAgent: userAgent ?? null };
      const started =
        player[`${name}WithOptions`]?.(options) ?? startEarlier?.call(player, targetUrl, userAgent);
      if (!started) throw new Error(`StrataTSPlayerProxyModule.${name} is unavailable.`);
      return started;
    };
  }
  return player;
}

const installed = nativeModule('strataTSPlayer', () => null);
export const strataTSPlayer = installed && startInOneWay(installed);
export const strataTSPlayerView: ComponentType<StrataTSPlayerViewProps> | null = nativeModule(
  'strataTSPlayerView',
  () => null,
);
