import { useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { Pressable, StyleSheet, tagOf, useWindowFacts, View } from '../../ui/ui';
import { WeatherBadge } from '../../weather/WeatherBadge';
import { PlayerInfoBars } from '../overlays/PlayerInfoBars';
import { PlayerTopBar } from '../overlays/PlayerTopBar';
import { overlayLayers, playerLayers } from '../overlays/playerLayers';
import { formatPlayerDuration, resolvePlayerPlaybackPercent } from '../watch/playbackTexts';
import type { FullscreenLayersProps } from './FullscreenLayers';

interface PlayerOverlayProps extends FullscreenLayersProps {
  pressPicture(): void;
}

/** What people see for a while after they have touched the remote or the screen. */
export function PlayerOverlay(props: PlayerOverlayProps) {
  const { state, played, surface, overlay, live, layout, texts } = props;
  const { t } = useTranslation();
  const { paddingLeft, paddingRight, paddingTop } = layout;
  const kind = played.catchup ? 'player.catchup' : played.canSeek ? 'vod' : 'live';
  const tvFocusEnabled = isTV && props.isReady && overlay.overlayFocusActive;
  return (
    <View pointerEvents="box-none" style={styles.overlay}>
      <Pressable
        accessibilityLabel={texts.playbackTitle}
        focusable={false}
        onPress={props.pressPicture}
        style={styles.backdrop}
      />
      <PlayerTopBar
        actions={isTV && <WeatherBadge testIDPrefix="player-weather" />}
        backButtonRef={overlay.focusRefs['overlay:back']}
        hasPreviousChannel={live.previousLiveChannelIdRef.current !== undefined}
        onBack={props.handleBack}
        onPreviousChannel={() => overlay.runOverlayPressAction(() => live.requestZap('previousChannel'))}
        paddingLeft={paddingLeft}
        paddingRight={paddingRight}
        paddingTop={paddingTop}
        playbackStatus={state.isPaused ? 'paused' : surface.playbackStatus}
        playingLabel={t(kind)}
        tvFocusEnabled={tvFocusEnabled}
      />
      <InfoBars {...props} />
    </View>
  );
}

/** The one part that is drawn anew with the position. */
function InfoBars({ state, played, overlay, seeking, layout, texts }: PlayerOverlayProps) {
  const { progress, pendingSeekTime } = state;
  const playbackProgress = useSyncExternalStore(progress.subscribe, progress.get);
  const { insets } = useWindowFacts();
  const { overlayControlFocused } = seeking;
  return (
    <PlayerInfoBars
      {...texts}
      bottomInset={insets.bottom}
      canSeek={played.canSeek}
      currentChannel={played.currentChannel}
      formatDuration={formatPlayerDuration}
      height={layout.infoBarHeight}
      onSeekBarTouch={seeking.seekToProgressRatio}
      onTimelineLabelLayout={() => {}}
      pendingSeekTime={pendingSeekTime}
      playbackPercent={resolvePlayerPlaybackPercent({ ...playbackProgress, pendingSeekTime })}
      playbackProgress={playbackProgress}
      playbackRate={1}
      seekBar={{
        onFocus: seeking.handleTVSeekBarFocus,
        onBlur: seeking.handleTVSeekBarBlur,
        onCommit: seeking.handleTVSeekBarCommit,
        onNodeChange: seeking.handleTVSeekBarNodeChange,
        onStep: seeking.queueSeekDelta,
      }}
      seekBarNextFocusUp={
        overlayControlFocused ? tagOf(overlay.focusRefs[overlay.focusedOverlayActionKey].current) : undefined
      }
    />
  );
}

const styles = StyleSheet.create({
  overlay: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: playerLayers.overlay,
    justifyContent: 'space-between',
  },
  backdrop: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: overlayLayers.backdrop },
});
