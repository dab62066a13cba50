import {
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useInsertionEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { thisComputer } from '../../native/media/Computer';
import type { MissingPlace } from '../../native/media/MediaFeed';
import { describeFailure, type MediaFailure } from '../../native/media/mediaFailures';
import { removeVideo } from '../../native/media/removeVideo';
import type {
  VLPlayerKitError,
  VLPlayerKitMedia,
  VLPlayerKitProgress,
  VLPlayerKitState,
  VLPlayerKitTracks,
} from '../../native/playerKit';
import { KitPlayer, type KitReports, type KitSettings } from '../../native/playerKit/KitPlayer';
import { announceState, presentPlayer } from '../../native/playerKit/pageBridge';
import type { ViewProps } from '../focus/BaseView';
import { View } from '../focus/View';
import { Subtitles } from '../video/Subtitles';

const DEFAULT_BUFFER_MB = 32;

export interface VLPlayerKitViewElement {
  /** Takes effect at once, whatever is drawn next. */
  setNativeProps(props: { paused: boolean }): void;
}

export interface VLPlayerKitViewProps extends Pick<ViewProps, 'style' | 'onTouchStart'> {
  ref?: Ref<VLPlayerKitViewElement>;
  streamUrl?: string;
  userAgent?: string;
  paused?: boolean;
  /** 0.25 to 4. */
  playbackRate?: number;
  /** −5000 to 5000. */
  audioDelayMs?: number;
  subtitleDelayMs?: number;
  /** For the kit of Apple devices, which can send the picture elsewhere. */
  airPlayEnabled?: boolean;
  /** What it sends there in place of a stream that no receiver plays. */
  externalPlaybackUrl?: string;
  lowLatencyLive?: boolean;
  /** Milliseconds of a recording; its server may not tell. */
  knownDuration?: number;
  /** It can be opened for some seconds or hours only. */
  addressEnds?: boolean;
  hardwareAcceleration?: boolean;
  videoUpscaling?: 'default' | 'high-quality';
  bufferSizeMb?: number;
  /** Milliseconds. Each new value is one seek. */
  seekPosition?: number | null;
  /** Each new value stops playback. */
  stopPlaybackToken?: number;
  selectedAudioTrackId?: number | null;
  /** Null: off. Absent: the kit's choice. */
  selectedTextTrackId?: number | null;
  onVLPlayerKitVideoLoad?(media: VLPlayerKitMedia): void;
  /** The kits of other devices give their words alone. */
  onVLPlayerKitVideoError?(report: VLPlayerKitError, failure?: MediaFailure): void;
  onVLPlayerKitProgress?(progress: VLPlayerKitProgress): void;
  onVLPlayerKitTracksChanged?(tracks: VLPlayerKitTracks): void;
  onVLPlayerKitStateChanged?(state: VLPlayerKitState): void;
  /** Milliseconds. The source sends no other place than the present one. */
  onVLPlayerKitPlaceMissing?(places: MissingPlace): void;
  onVLPlayerKitFirstFrame?(): void;
  onVLPlayerKitSurfaceTap?(): void;
}

/** Plays what the device cannot decode by itself: the host's converter does it. */
export function VLPlayerKitView({ ref, streamUrl, userAgent, ...props }: VLPlayerKitViewProps) {
  const { lowLatencyLive: isLive = false, knownDuration = 0, addressEnds } = props;
  const { seekPosition, stopPlaybackToken } = props;
  const screen = useRef<HTMLDivElement>(null);
  const player = useRef<KitPlayer>(null);
  const [subtitles, setSubtitles] = useState<readonly string[]>([]);
  const settings = useKitSettings(props);
  const newestSettings = useEffectEvent(() => settings);
  const reports = useReports(props, setSubtitles);

  useEffect(() => {
    if (!streamUrl) return;
    const stream = { url: streamUrl, userAgent, isLive, knownDuration: knownDuration / 1000, addressEnds };
    const playing = new KitPlayer(stream, newestSettings(), reports, thisComputer);
    player.current = playing;
    screen.current?.prepend(playing.element);
    const leave = presentPlayer(playing);
    void playing.start();
    return () => {
      leave();
      playing.stop();
      removeVideo(playing.element);
      player.current = null;
      setSubtitles([]);
    };
  }, [streamUrl, userAgent, isLive, knownDuration, addressEnds, reports]);
  useEffect(() => player.current?.change(settings), [settings]);
  useEffect(() => {
    if (typeof seekPosition === 'number') player.current?.seek(seekPosition / 1000);
  }, [seekPosition]);
  const heededToken = useRef(stopPlaybackToken);
  useEffect(() => {
    if (heededToken.current !== stopPlaybackToken) player.current?.stop();
    heededToken.current = stopPlaybackToken;
  }, [stopPlaybackToken]);
  useImperativeHandle(ref, () => ({ setNativeProps: ({ paused }) => player.current?.setPaused(paused) }), []);

  return (
    <View onTouchStart={props.onTouchStart} style={props.style}>
      <div ref={screen} style={{ position: 'absolute', inset: 0 }}>
        <Subtitles texts={subtitles} />
      </div>
    </View>
  );
}

function useKitSettings(props: VLPlayerKitViewProps): KitSettings {
  const {
    paused = false,
    playbackRate = 1,
    audioDelayMs = 0,
    subtitleDelayMs = 0,
    selectedAudioTrackId,
    selectedTextTrackId,
    hardwareAcceleration = false,
    videoUpscaling,
    bufferSizeMb = DEFAULT_BUFFER_MB,
  } = props;
  return useMemo(
    () => ({
      isPaused: paused,
      rate: playbackRate,
      soundDelay: audioDelayMs,
      subtitleDelay: subtitleDelayMs,
      sound: selectedAudioTrackId ?? undefined,
      subtitles: selectedTextTrackId ?? undefined,
      usesGraphicsHardware: hardwareAcceleration,
      enlarges: videoUpscaling === 'high-quality',
      bufferMegabytes: bufferSizeMb,
    }),
    [
      paused,
      playbackRate,
      audioDelayMs,
      subtitleDelayMs,
      selectedAudioTrackId,
      selectedTextTrackId,
      hardwareAcceleration,
      videoUpscaling,
      bufferSizeMb,
    ],
  );
}

/** One set of listeners for the life of the view, which tell whoever listens then. */
function useReports(props: VLPlayerKitViewProps, subtitles: KitReports['subtitles']): KitReports {
  const newest = useRef(props);
  useInsertionEffect(() => {
    newest.current = props;
  });
  return useMemo(
    () => ({
      load: (media) => newest.current.onVLPlayerKitVideoLoad?.(media),
      tracks: (tracks) => newest.current.onVLPlayerKitTracksChanged?.(tracks),
      state(state) {
        newest.current.onVLPlayerKitStateChanged?.(state);
        announceState(state);
      },
      placeMissing: (places) => newest.current.onVLPlayerKitPlaceMissing?.(places),
      firstFrame: () => newest.current.onVLPlayerKitFirstFrame?.(),
      progress: (progress) => newest.current.onVLPlayerKitProgress?.(progress),
      error: (failure) =>
        newest.current.onVLPlayerKitVideoError?.({ error: describeFailure(failure) }, failure),
      subtitles,
    }),
    [subtitles],
  );
}
