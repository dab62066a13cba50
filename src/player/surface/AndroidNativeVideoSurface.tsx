import { useEffect, useEffectEvent, useImperativeHandle, useMemo, useRef } from 'react';
import { logger } from '../../core/logging/logger';
import type { SystemPlayer } from '../../native/systemPlayer';
import { StyleSheet, SystemVideoView, type SystemVideoViewHandle, useSystemPlayer } from '../../ui/ui';
import { normalizePlaybackRate } from '../media/normalizePlaybackRate';
import { SystemPlayback } from './SystemPlayback';
import { buildAndroidSystemVideoBufferOptions, buildAndroidSystemVideoSource } from './systemVideoSource';
import { applyTrackSelection } from './systemVideoTracks';
import type { VideoSurfaceProps } from './VideoSurfaceProps';

function setUp(player: SystemPlayer): void {
  player.loop = false;
  player.preservesPitch = true;
  player.playsInBackground = false;
  player.showsNowPlaying = false;
  player.timeUpdateSeconds = 1;
}

async function unload(player: SystemPlayer): Promise<void> {
  player.pause();
  await player.replaceSource(null);
}

/** The device's own player. */
export function AndroidNativeVideoSurface({ ref, ...props }: VideoSurfaceProps) {
  const { streamUrl, userAgent, addressEnds, playbackRate, bufferSize, paused, seekPosition } = props;
  const { audioTrackId, textTrackId } = props;
  const view = useRef<SystemVideoViewHandle>(null);
  const duration = props.knownDuration === undefined ? undefined : props.knownDuration / 1000;
  const source = useMemo(
    () => ({ ...buildAndroidSystemVideoSource(streamUrl, userAgent), duration, addressEnds }),
    [streamUrl, userAgent, duration, addressEnds],
  );
  const player = useSystemPlayer(source, setUp);
  const playback = useMemo(() => new SystemPlayback(player), [player]);

  useEffect(() => {
    player.rate = normalizePlaybackRate(playbackRate);
  }, [player, playbackRate]);
  useEffect(() => {
    player.buffer = buildAndroidSystemVideoBufferOptions(bufferSize);
  }, [player, bufferSize]);
  useEffect(
    () => applyTrackSelection(player, { audioTrackId, textTrackId }),
    [player, audioTrackId, textTrackId],
  );
  useEffect(() => (paused ? player.pause() : player.play()), [player, paused]);
  useEffect(() => {
    if (Number.isFinite(seekPosition)) playback.seek(seekPosition! / 1000);
  }, [playback, seekPosition]);

  const latestProps = useEffectEvent(() => props);
  useEffect(() => playback.report(() => latestProps()), [playback]);

  useImperativeHandle(
    ref,
    () => ({
      stop: () =>
        void unload(player).catch((error) => logger.warn('[AndroidNativeVideoSurface] stop failed', error)),
      seek: (position) => playback.seek(position),
      enterPictureInPictureMode: () => view.current?.startPictureInPicture?.(),
      presentFullscreenPlayer: () => view.current?.enterFullscreen?.(),
    }),
    [player, playback],
  );

  return (
    <SystemVideoView
      ref={view}
      player={player}
      onFirstFrame={props.onFirstFrame}
      onTouchStart={props.onSurfaceTouch}
      style={StyleSheet.absoluteFill}
    />
  );
}
