import { useCallback, useEffect, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { useIPTVPlayback } from '../../state';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { Pressable, StyleSheet, useHardwareBack, View } from '../../ui/ui';
import { VideoPlayer } from '../surface/VideoPlayer';
import type { VideoPlayerHandle } from '../surface/VideoPlayerHandle';
import { useManagedPlayerSession } from './ManagedPlayerSession';
import { usePlayerExit } from './usePlayerExit';
import { usePlayerReturn } from './usePlayerReturn';

const NO_CHANNELS: never[] = [];
const NO_INDEX = new Map<string, number>();
const NO_PARAMS = {};

/** The player itself. */
export function PlayerScreenSession() {
  const { presentation, isRouteFocused, registerBackHandler } = useManagedPlayerSession();
  const { currentStream, stopStream } = useIPTVPlayback();
  const { mode, params = NO_PARAMS } = presentation;
  const isFullscreen = mode === 'fullscreen' && isRouteFocused;
  const [isPaused, setPaused] = useState(false);
  const videoPlayerRef = useRef<VideoPlayerHandle>(null);
  const { getReturn } = usePlayerReturn({
    params,
    currentStream,
    channels: NO_CHANNELS,
    channelIndexMap: NO_INDEX,
  });
  const exit = usePlayerExit({
    isFocused: isFullscreen,
    preservePlaybackOnExit: false,
    routeRemovalAllowed: presentation.allowRouteRemoval,
    videoPlayerRef,
    closeTrackPanel: () => false,
    getReturn,
    onFocus: () => setPaused(false),
    onMinimize: () => playerPresentation.dispatch({ type: 'minimize' }),
    persistCurrentPlaybackPosition: () => {},
    stopPlaybackSurface: () => videoPlayerRef.current?.stop(),
    stopStream: useCallback(() => {
      playerPresentation.dispatch({ type: 'stop' });
      stopStream();
    }, [stopStream]),
  });
  const { allowPlayerRemove, handleBack } = exit;
  useEffect(() => registerBackHandler(handleBack));
  useEffect(
    () => playerPresentation.dispatch({ type: 'route-removal', allowed: allowPlayerRemove }),
    [allowPlayerRemove],
  );
  useHardwareBack(() => {
    handleBack();
    return true;
  }, isFullscreen);

  return (
    <View style={styles.screen}>
      <VideoPlayer
        active={mode !== 'hidden'}
        isLive={currentStream?.type === 'live'}
        paused={isPaused}
        ref={videoPlayerRef}
      />
      {isFullscreen && (
        <Pressable
          accessibilityLabel={currentStream?.name}
          hasTVPreferredFocus={isTV}
          onPress={() => setPaused(!isPaused)}
          style={StyleSheet.absoluteFill}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
