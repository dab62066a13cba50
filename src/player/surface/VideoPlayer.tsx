/*
 * Turns the current stream and the settings into at most one mounted surface. Each render first
 * settles whether playback is still stopped, then derives the address, the player and the tracks,
 * and passes them down as props. Commands go the other way: the session calls the handle, which
 * reaches the mounted surface through a ref and records a stop in state. That state takes the
 * surface away on the next render.
 */
import { useImperativeHandle, useRef, useState } from 'react';
import { platformOS } from '../../core/device/runtimePlatform';
import { useVideoPlayerBackendSelection } from '../../core/playerBackend/useVideoPlayerBackendSelection';
import { useSettings } from '../../core/settings/SettingsProvider';
import { colors } from '../../core/theme/colors';
import { useIPTVPlayback } from '../../state/contexts/iptvContexts';
import { StyleSheet, View } from '../../ui/ui';
import { useVideoPlayerTrackBridge } from '../tracks/useVideoPlayerTrackBridge';
import { AndroidNativeVideoSurface } from './AndroidNativeVideoSurface';
import { AppleAVPlayerSurface } from './AppleAVPlayerSurface';
import { createVideoPlayerHandle } from './createVideoPlayerHandle';
import { isAppleNativeSurfaceAvailable } from './strataTSPlayerCalls';
import { useVideoPlayerNativeStop } from './useVideoPlayerNativeStop';
import type { VideoPlayerProps } from './VideoPlayerProps';
import type { VideoSurfaceHandle } from './VideoSurfaceHandle';
import { VLPlayerSurface } from './VLPlayerSurface';

/**
 * Chosen once as the module loads, so the component type stays the same between renders and React
 * does not remount the surface for it.
 */
const SystemSurface = isAppleNativeSurfaceAvailable(platformOS)
  ? AppleAVPlayerSurface
  : AndroidNativeVideoSurface;

/** Shows the current stream with the player that the settings, the session and the device agree on. */
export function VideoPlayer({ ref, active = true, isLive = false, ...props }: VideoPlayerProps) {
  const { currentStream } = useIPTVPlayback();
  const settings = useSettings();
  const { streamUrlOverride, playerTypeOverride } = props;

  // Another stream, address or player starts what a stop has ended.
  const address = streamUrlOverride ?? currentStream?.url;
  // JSON keeps the three parts apart, and a missing id or address becomes null, so plain string
  // comparison is enough.
  const identity = JSON.stringify([currentStream?.id, address, playerTypeOverride ?? settings.playerType]);
  const [playback, setPlayback] = useState({ identity, isStopped: false });
  // Set while rendering, not in an effect: React renders again before it goes on to the children,
  // so no surface is drawn with the old stop.
  if (playback.identity !== identity) setPlayback({ identity, isStopped: false });

  const mayPlay = active && !playback.isStopped;
  // Undefined, not false or an empty string, when there is nothing to play; both branches below
  // then mount nothing.
  const streamUrl = (mayPlay && (streamUrlOverride || currentStream?.url)) || undefined;
  const { effectiveCapabilities, effectivePlayer } = useVideoPlayerBackendSelection({
    streamUrl,
    playerType: settings.playerType,
    playerTypeOverride,
    allowInternalPlayerOverride: props.allowInternalPlayerOverride,
    platformOS,
  });
  const { audioTrackId, textTrackId, mergeSurfaceTrackGroups } = useVideoPlayerTrackBridge({
    ...props,
    effectivePlayer,
    streamId: currentStream?.id,
  });

  const surface = useRef<VideoSurfaceHandle>(null);
  const releasePlayers = useVideoPlayerNativeStop(identity);
  // Without a dependency list the handle is rebuilt after each commit, so its player, source and
  // chapter flags are those of the latest render.
  useImperativeHandle(ref, () =>
    createVideoPlayerHandle({
      // Read at the time of the call, since a new key replaces the surface.
      getSurface: () => surface.current,
      effectivePlayer,
      hasSource: !!streamUrl,
      canSelectChapters: active && !isLive && effectiveCapabilities.supportsChapterSelection,
      // Keeps the stored identity; the next render therefore sees no change and leaves the stop in
      // place.
      markStopped: () => setPlayback((latest) => ({ ...latest, isStopped: true })),
      releasePlayers,
    }),
  );

  // Fields after the spread win over the session's props. A rate of 2 on a live stream, for
  // example, reaches the surface as 1.
  const surfaceProps = {
    ...props,
    ref: surface,
    userAgent: settings.providerUserAgent,
    knownDuration: isLive ? undefined : (props.knownDuration ?? 0),
    addressEnds: currentStream?.playbackLocator?.source === 'stalker-api',
    bufferSize: settings.bufferSize,
    playbackRate: isLive || !effectiveCapabilities.supportsPlaybackRate ? 1 : props.playbackRate,
    audioTrackId,
    textTrackId,
    onTracksChange: mergeSurfaceTrackGroups,
  };
  // A surface for each stream: two may share an address, and each has to load, with tracks and a first frame.
  const key = currentStream?.id;
  return (
    <View style={styles.screen}>
      {streamUrl && effectivePlayer === 'vlplayer' && (
        <VLPlayerSurface
          {...surfaceProps}
          key={key}
          streamUrl={streamUrl}
          isLive={isLive}
          hardwareAcceleration={settings.vlplayerHardwareAcceleration}
          videoUpscaling={settings.videoUpscaling}
        />
      )}
      {streamUrl && effectivePlayer === 'native' && (
        <SystemSurface {...surfaceProps} key={key} streamUrl={streamUrl} isLive={isLive} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: colors.videoBlack } });
